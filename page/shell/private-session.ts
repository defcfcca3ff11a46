/** The private session: while it is on, nothing of what is played leaves a trace. Off at every start. */

import { isSameTrack } from '../../shared/songs/track-id';
import type { Track } from '../../shared/track';
import { emit } from './events';
import { state } from './state';

let on = false;
/** The current song was started in one. */
let isSongPrivate = false;

export function isPrivateSession(): boolean {
  return on;
}

export function togglePrivateSession(): boolean {
  on = !on;
  emit('selvo:private', on);
  return on;
}

/**
 * Whether the current song is to leave no trace. One that was started in a private session never does, also where the
 * session ends before it, until another song starts.
 */
export function isPrivateSong(): boolean {
  return on || isSongPrivate;
}

/**
 * For the player, while the song before is still the current one. That can be the same: it repeats, or had lost its
 * sound.
 */
export function noteSongStart(track: Track | null): void {
  isSongPrivate = on || (isSongPrivate && isSameTrack(state.currentTrack, track));
}

/** The same for scripts outside the music page's own. */
export const SelvoPrivate = { isOn: isPrivateSession, toggle: togglePrivateSession };
