/** The universes, Discord, the bell and Help. */
export const universes = {};
