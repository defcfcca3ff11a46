/** The palette and the keys. */
export const commands = {};
