import { changeKey } from '../../shared/songs/track-key';
import type { Track } from '../../shared/track';
import { state } from '../shell/state';
import { refileInHistory } from './queue/histories';
import { onTrackAudioTrackChange } from './sound/settings/track-audio';

/** A song turns out to be a certain recording. Whatever is kept by its key has to follow. */
export function become(track: Track, recording: Partial<Pick<Track, 'id' | 'url' | 'platform'>>): void {
  changeKey(track, recording);
  refileInHistory(track);
  if (track === state.currentTrack) onTrackAudioTrackChange();
}
