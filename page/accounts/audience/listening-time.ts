/** How long each song plays. In a private session there is no song. */

import { on } from '../../shell/events';
import { isPrivateSession } from '../../shell/private-session';
import { isMeasuring, secondsSince, track } from './queue';

const REPORT_EVERY_MS = 60_000;
const MAX_KEY = 120;

/** The key of the song that plays; empty while none does. */
let playing = '';
/** The last song of a private session is none to its end, also where the session has ended before it. */
let secret = '';
let timed: { key: string; since: number; timer: ReturnType<typeof setInterval> } | null = null;
let lastKey = '';

export function followListeningTime(): void {
  on('selvo:music-now', ({ song, isPlaying }) => {
    const key = song ? `${song.artist} — ${song.title}`.slice(0, MAX_KEY) : '';
    if (isPrivateSession()) secret = key;
    else if (key !== secret) secret = '';
    playing = isPlaying && key !== secret ? key : '';
    timeWhatPlays();
  });
  on('selvo:private', timeWhatPlays);
  window.addEventListener('pagehide', stopTiming);
}

export function timeWhatPlays(): void {
  const key = isMeasuring() && !isPrivateSession() ? playing : '';
  if (key === timed?.key) return;
  stopTiming();
  if (!key) return;
  // Going on after a pause is no second start.
  if (key !== lastKey)
    track({ type: 'content', name: 'music', universe: 'music', data: { id: key, start: true } });
  lastKey = key;
  timed = { key, since: Date.now(), timer: setInterval(report, REPORT_EVERY_MS) };
}

function stopTiming(): void {
  report();
  clearInterval(timed?.timer);
  timed = null;
}

function report(): void {
  if (!timed) return;
  const num = secondsSince(timed.since);
  track({ type: 'content', name: 'music', num, universe: 'music', data: { id: timed.key } });
  timed.since = Date.now();
}
