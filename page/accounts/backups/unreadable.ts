/** A picked file can't be used. The message says why, to the listener. */
export class Unreadable extends Error {}
