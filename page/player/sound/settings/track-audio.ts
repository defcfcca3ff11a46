/** Speed, pitch and volume of the playing song: the page's own, or those that the listener gave this song. */

import { getTrackCanonicalId } from '../../../../shared/songs/track-id';
import type { Track } from '../../../../shared/track';
import { safeJson } from '../../../shell/base';
import { byId } from '../../../shell/elements';
import { emit } from '../../../shell/events';
import type { AudioSettings } from '../../../shell/records';
import { state } from '../../../shell/state';
import { get, whenChanged } from '../../../shell/storage/settings';
import { I18N, type OwnText } from '../../../shell/words';
import { saveSoon } from './save-soon';
import { cleanStore, normalizeEntry, type TrackAudio, type TrackAudioStore } from './tempo';

const KEY = 'plovik_track_audio';

let trackAudioStore: TrackAudioStore | null = null;
/** Of the playing song, while the switch is on for it and it has no values of its own yet: its first change makes them. */
let draftKey = '';
let trackAudioLastKey = '';

function allTrackAudio(): TrackAudioStore {
  trackAudioStore ??= cleanStore(safeJson(KEY, null));
  return trackAudioStore;
}

const saveAllTrackAudio = saveSoon(() => {
  if (trackAudioStore) localStorage.setItem(KEY, JSON.stringify(trackAudioStore));
});

function trackAudioKey(): string {
  return state.currentTrack ? getTrackCanonicalId(state.currentTrack) : '';
}

/** What is heard now. */
export function effectiveAudioSettings(): AudioSettings {
  const entry = allTrackAudio()[trackAudioKey()];
  if (!entry || get('ignoreTrackAudio')) return state.audioSettings;
  return { ...state.audioSettings, ...normalizeEntry(entry, state.audioSettings) };
}

/** The one way to change speed, pitch or volume gain, whosever they are. */
export function setTempoValues(values: Partial<TrackAudio>): void {
  const key = trackAudioKey();
  const entry = allTrackAudio()[key];
  if (key && !get('ignoreTrackAudio') && (entry || draftKey)) {
    const own = normalizeEntry({ ...entry, ...values }, state.audioSettings);
    allTrackAudio()[key] = { ...own, updatedAt: Date.now() };
    draftKey = '';
    saveAllTrackAudio();
  } else {
    Object.assign(state.audioSettings, values);
  }
  renderTrackAudioControls();
}

/** The song had another key. Values that were set for the present one stay. */
export function takeTrackAudioAlong(formerKey: string, track: Track): void {
  const all = allTrackAudio();
  const [entry, key] = [all[formerKey], getTrackCanonicalId(track)];
  if (draftKey === formerKey) draftKey = key;
  if (!entry || key === formerKey) return;
  // Left there, they would come back with the next start from the charts after the listener has dropped them.
  delete all[formerKey];
  all[key] ??= entry;
  saveAllTrackAudio();
}

/** Another song has become the current one. */
export function onTrackAudioTrackChange(): void {
  const key = trackAudioKey();
  if (key === trackAudioLastKey) return;
  trackAudioLastKey = key;
  if (draftKey !== key) draftKey = '';
  follow();
}

function follow(): void {
  emit('plovik:sound');
  renderTrackAudioControls();
}

function renderTrackAudioControls(): void {
  const key = trackAudioKey();
  const hasOwn = key in allTrackAudio();
  const isIgnored = get('ignoreTrackAudio');
  const only = byId('toggle-track-audio', 'button');
  only?.classList.toggle('active', !isIgnored && (hasOwn || draftKey !== ''));
  if (only) only.disabled = isIgnored || !key;
  I18N.text(byId('track-audio-hint'), hintFor(key, isIgnored, hasOwn));
}

function hintFor(key: string, isIgnored: boolean, hasOwn: boolean): OwnText {
  if (!key) return 'Play a song to give it its own speed, pitch and volume';
  if (isIgnored) return 'Per-track settings are ignored: every song uses the global values';
  if (hasOwn) return 'This song keeps its own speed, pitch and volume';
  return 'Speed, pitch and volume changes apply to the playing song only';
}

function toggleTrackAudio(): void {
  const key = trackAudioKey();
  if (!key) return;
  const hadOwn = key in allTrackAudio();
  delete allTrackAudio()[key];
  draftKey = hadOwn || draftKey ? '' : key;
  if (hadOwn) saveAllTrackAudio();
  follow();
}

export function setupTrackAudio(): void {
  byId('toggle-track-audio')?.addEventListener('click', toggleTrackAudio);
  whenChanged(['ignoreTrackAudio'], () => {
    draftKey = '';
    follow();
  });
  window.addEventListener('storage', ({ key }) => {
    if (!key || key.endsWith(KEY)) trackAudioStore = null;
  });
  renderTrackAudioControls();
}
