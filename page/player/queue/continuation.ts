/** A queue that plays once gets more songs before it runs out, and goes on like a radio from there. */

import { radioTrackKey } from '../../../shared/songs/radio-key';
import { isSameTrack } from '../../../shared/songs/track-id';
import { withOwnName } from '../../../shared/songs/video-title';
import type { Track } from '../../../shared/track';
import { api } from '../../shell/api';
import { el } from '../../shell/elements';
import { on } from '../../shell/events';
import type { QueuedTrack } from '../../shell/records';
import { state } from '../../shell/state';
import { soundFirst } from '../stream/sound-first';
import { taste } from '../taste';
import { appendSongs, queueRun, type Run } from './queue';
import { queueFinished } from './upcoming';

interface SongRadio {
  id: number;
  run: Run;
  seeds: Partial<Track>[];
  /** What the queue held when the radio began, and everything it has added. */
  ids: Set<string>;
  keys: Set<string>;
  loading: boolean;
  exhausted: boolean;
}

const AUTO_BATCH = 10;
const MOST_SEEDS = 5;
/** Another batch is asked for when no more songs than this follow. */
const RESERVE = 4;

const songRadio: { current: SongRadio | null; nextId: number } = { current: null, nextId: 1 };
/** A run is continued once. */
let continued: Run | null = null;

/** A radio lives as long as the run that it continues, or one of its songs in the queue. */
function activeSongRadio(): SongRadio | null {
  const radio = songRadio.current;
  if (!radio) return null;
  return radio.run === queueRun() || state.queue.some((entry) => entry._radio === radio.id) ? radio : null;
}

export async function continueQueue(): Promise<void> {
  const { queue, currentTrack } = state;
  const run = queueRun();
  if (!currentTrack || !queue.length || run === continued || activeSongRadio()) return;
  if (state.myWaveActive || state.repeatMode !== 'off') return;
  const isNearEnd = state.isShuffle ? queueFinished() : state.queueIndex >= queue.length - 2;
  if (!isNearEnd) return;
  continued = run;

  const others = queue.filter((entry) => entry.title && !isSameTrack(entry, currentTrack));
  const radio: SongRadio = {
    id: songRadio.nextId++,
    run,
    seeds: [currentTrack, ...others.slice(1 - MOST_SEEDS)].map(radioSeedOf),
    ids: new Set(queue.map((entry) => entry.id).filter(Boolean)),
    // The radio knows "Band - Song (Official Video)" as "Song".
    keys: new Set([...queue, ...queue.map(withOwnName)].map(radioTrackKey)),
    loading: false,
    exhausted: false,
  };
  if (state.trackLoading) await soundFirst();
  if (run.signal.aborted) return;
  const songs = await fetchSongRadio(radio);
  if (run.signal.aborted || !songs.length) return;
  songRadio.current = radio;
  append(songs);
}

export async function extendSongRadio(): Promise<void> {
  const radio = activeSongRadio();
  if (!radio || radio.loading || radio.exhausted) return;
  if (state.queueIndex < state.queue.length - 1 - RESERVE) return;
  const songs = await fetchSongRadio(radio);
  if (activeSongRadio() !== radio) return;
  if (songs.length) append(songs);
  else radio.exhausted = true;
}

/** The queue may have grown while the radio was asked, by the rest of an album for example. */
function append(songs: QueuedTrack[]): void {
  appendSongs(songs.filter((song) => !state.queue.some((entry) => isSameTrack(entry, song))));
}

/** The radio's next songs; none where the server can't be asked. */
async function fetchSongRadio(radio: SongRadio): Promise<QueuedTrack[]> {
  radio.loading = true;
  try {
    const { artists, songs } = taste.getBlocks();
    const exclude = { ids: [...radio.ids], keys: [...radio.keys] };
    const body = { seeds: radio.seeds, limit: AUTO_BATCH, exclude, blocks: { artists, songs } };
    const answer = await api('POST /api/radio', { body });
    return answer?.success && Array.isArray(answer.tracks) ? takeNew(radio, answer.tracks) : [];
  } catch (error) {
    console.warn('[queue] more songs:', error instanceof Error ? error.message : error);
    return [];
  } finally {
    radio.loading = false;
  }
}

function takeNew(radio: SongRadio, tracks: QueuedTrack[]): QueuedTrack[] {
  return tracks.filter((track) => {
    const key = radioTrackKey(track);
    if (!track?.title || radio.ids.has(track.id) || radio.keys.has(key) || taste.isBlocked(track))
      return false;
    if (track.id) radio.ids.add(track.id);
    radio.keys.add(key);
    track._radio = radio.id;
    // Hidden, so that a song which the listener keeps from the queue loses the mark.
    Object.defineProperty(track, '_auto', { value: true, writable: true, configurable: true });
    return true;
  });
}

function radioSeedOf(track: Track): Partial<Track> {
  const { id = '', title = '', artist = '', platform = 'youtube' } = track;
  return { id, title, artist, platform };
}

export function setUpContinuation(): void {
  el.nativeAudio.addEventListener('playing', () => void continueQueue());
  on('plovik:queue', () => void (activeSongRadio() ? extendSongRadio() : continueQueue()));
}
