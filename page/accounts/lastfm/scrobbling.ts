/** Follows what plays, and tells Last.fm what the tracker finds due. What can't be sent is not sent again. */

import { type LastfmFailure, type ScrobbleMeta, scrobbleDuration } from '../../../shared/lastfm';
import { el } from '../../shell/elements';
import { isPrivateSession } from '../../shell/private-session';
import { state } from '../../shell/state';
import { showToast } from '../../shell/toasts';
import { type OwnText, Tf, Tm } from '../../shell/words';
import { isScrobbling, showDisconnected, showOnCard } from './account';
import { ask } from './ask';
import { cleanMeta, listenKey } from './song-meta';
import { createTracker } from './tracker';

const MEDIA_EVENTS = ['timeupdate', 'play', 'playing', 'pause', 'seeked', 'emptied', 'ended'];

/** Also while not connected or paused: switching on in the middle of a song counts what was heard. */
export function followListening(): void {
  const audio = el.nativeAudio;
  const tracker = createTracker();
  function tick(): void {
    const { nowPlaying, scrobble } = tracker.tick({
      key: isPrivateSession() ? '' : listenKey(state.currentTrack),
      playing: !audio.paused && !audio.ended && audio.readyState > audio.HAVE_CURRENT_DATA,
      position: audio.currentTime,
      duration: state.currentTrack?.duration || audio.duration,
      now: Date.now(),
    });
    if (nowPlaying) void announceSong();
    if (scrobble) void sendScrobble(scrobble.timestamp);
  }
  for (const name of MEDIA_EVENTS) audio.addEventListener(name, tick);
}

export async function announceSong(): Promise<void> {
  const song = songToTell();
  if (!song || el.nativeAudio.paused) return;
  const answer = await ask('POST /api/lastfm/now-playing', song);
  if (answer.success) showTold('Now playing: {0} — {1}', song);
  else noticeRevoked(answer);
}

async function sendScrobble(timestamp: number): Promise<void> {
  const song = songToTell();
  if (!song) return;
  const answer = await ask('POST /api/lastfm/scrobble', { ...song, timestamp });
  if (!answer.success) noticeRevoked(answer);
  else if (answer.accepted > 0) showTold('Scrobbled: {0} — {1}', song);
}

function songToTell(): ScrobbleMeta | undefined {
  const song = isScrobbling() && !isPrivateSession() ? cleanMeta(state.currentTrack) : undefined;
  const duration = song?.duration ?? scrobbleDuration(el.nativeAudio.duration);
  return song && { ...song, ...(duration && { duration }) };
}

function showTold(what: OwnText, { artist, track }: ScrobbleMeta): void {
  // The answer may come after a logout or a pause.
  if (isScrobbling()) showOnCard(Tf(what, [artist, track]));
}

function noticeRevoked({ code, error }: LastfmFailure): void {
  if (code !== 'reauth') return;
  showDisconnected(error);
  showToast(Tm('Last.fm signed SELVO out. Connect again in Settings.'));
}
