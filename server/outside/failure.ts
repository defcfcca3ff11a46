/** What a service or a program does to us. Its words tell the cause; our own stack would only fill the log. */
export class OutsideFailure extends Error {
  override stack = '';
}
