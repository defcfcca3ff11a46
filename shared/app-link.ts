/**
 * Of an application link, in characters. Systems hand a clicked link over on a command line, which takes 32,767
 * characters on Windows, with the program's own path among them.
 */
export const LONGEST_LINK = 30_000;
