/** The private session: while it is on, nothing of what is played leaves a trace. Off at every start. */

import { emit } from './events';

let on = false;

export function isPrivateSession(): boolean {
  return on;
}

export function togglePrivateSession(): boolean {
  on = !on;
  emit('selvo:private', on);
  return on;
}

/** The same for scripts outside the music page's own. */
export const SelvoPrivate = { isOn: isPrivateSession, toggle: togglePrivateSession };
