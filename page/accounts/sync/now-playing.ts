/** Tells the other devices what plays here, and offers to go on with what they played. */

import { isSameTrack } from '../../../shared/songs/track-id';
import { playList } from '../../player/start';
import { continueFrom, currentPosition } from '../../player/stream/place';
import { getTrackThumbUrl } from '../../shell/covers/covers';
import { on } from '../../shell/events';
import { isPrivateSong } from '../../shell/private-session';
import { state } from '../../shell/state';
import { formatDuration } from '../../shell/widgets/duration';
import { make } from '../../shell/widgets/make';
import { picture } from '../../shell/widgets/picture';
import { Tm } from '../../shell/words';
import { notePlaying, ownPlaying, type Playing, playingElsewhere } from './devices';
import { showHomeNote } from './home-note';
import { announce } from './local';
import { isCategoryOn, isSyncing } from './switches';

/** The time of the record that was taken up or sent away. */
const ANSWERED_KEY = 'plovik_sync_continued';
const OFFERED_MS = 3 * 86_400_000;
/** This close to its end, the song starts over. */
const TAIL_S = 5;

export function followPlaying(): void {
  const tell = () => {
    const song = state.currentTrack;
    if (!song || isPrivateSong() || !isSyncing() || !isCategoryOn('history')) return;
    if (song.id.startsWith('local_')) return;
    notePlaying(song, Math.floor(currentPosition()));
    announce(ownPlaying(), null);
  };
  on('plovik:track', () => state.isPlaying && tell());
  on('plovik:playing', tell);
  on('plovik:paused', tell);
  on('plovik:playing-elsewhere', offerToContinue);
  offerToContinue();
}

function offerToContinue(): void {
  const playing = playingElsewhere();
  const isFresh = playing && Date.now() - playing.at < OFFERED_MS;
  const isOpen = isFresh && localStorage.getItem(ANSWERED_KEY) !== String(playing.at);
  showHomeNote('sync-continue', isOpen ? noteFor(playing) : null);
}

function noteFor({ name, song, position, at }: Playing) {
  const dismiss = () => {
    localStorage.setItem(ANSWERED_KEY, String(at));
    offerToContinue();
  };
  const run = () => {
    dismiss();
    void playList({ songs: [song], from: 0, as: 'list' });
    if (isSameTrack(state.currentTrack, song)) continueFrom(position, TAIL_S);
  };
  return {
    art: make('div', 'home-note-art', picture(getTrackThumbUrl(song), 'hide')),
    title: [song.title, song.artist].filter(Boolean).join(' – '),
    hint: Tm('Played on {0}, at {1}', [name, formatDuration(position)]),
    action: { label: Tm('Continue on this device'), run },
    dismiss,
  };
}
