import type { OwnText } from '../../shell/words';
/** A picked file can't be used. The message says why, to the listener. */
export class Unreadable extends Error {
  constructor(
    override readonly message: OwnText,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}
