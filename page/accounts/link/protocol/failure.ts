/** Why two devices did not get together, or parted. */
export type Reason =
  /** The broker can't be reached. */
  | 'offline'
  /** Nobody waits at that address. */
  | 'absent'
  /** Somebody does, but the networks let no connection through. */
  | 'blocked'
  | 'closed'
  /** The other side doesn't hold the key, or doesn't keep to the rules. */
  | 'unproven'
  /** The person said no: in front of this device, or of the other. */
  | 'declined'
  | 'refused'
  /** The link could not be stored. */
  | 'not-kept'
  | 'expired'
  | 'too-many-tries';

export class LinkFailure extends Error {
  constructor(
    readonly reason: Reason,
    readonly detail = '',
  ) {
    super(detail ? `${reason}: ${detail}` : reason);
  }
}
