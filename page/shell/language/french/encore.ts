/** Encore and the audience. */
export const encore = {};
