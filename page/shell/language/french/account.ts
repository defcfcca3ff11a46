/** The account and VIP. */
export const account = {};
