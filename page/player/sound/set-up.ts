/** Wires the sound: its settings, what is drawn of it, and what lets it sleep. */

import { on } from '../../shell/events';
import { runSteps } from '../../shell/start/steps';
import { state } from '../../shell/state';
import { setUpCanvases } from './drawing/canvases';
import { drawPlayerBar } from './drawing/player-bar';
import { setUpSound } from './engine';
import { setUpNormalizer } from './normalizer';
import { setUpOutputDevice } from './output-device';
import { drawLast, wakeRenderLoop } from './render-loop';
import { setUpControls } from './settings/controls';
import { setUpSoundDialog } from './settings/dialog';
import { setUpEnhancer } from './settings/enhancer-menu';
import { init10BandEqUI } from './settings/equalizer';
import { setUpPlaybackRows } from './settings/playback-rows';
import { setUpPresetChips } from './settings/preset-chips';
import { setUpPresetDialogs } from './settings/preset-dialogs';
import { setUpTempoPresets } from './settings/tempo-presets';
import { setupTrackAudio } from './settings/track-audio';
import { setUpVisibility } from './visibility';

export function setUpSoundRoom(): void {
  runSteps([
    setUpSound,
    setUpNormalizer,
    setUpOutputDevice,

    setUpControls,
    init10BandEqUI,
    setUpEnhancer,
    setUpTempoPresets,
    setupTrackAudio,
    setUpSoundDialog,
    setUpPresetDialogs,
    setUpPresetChips,
    setUpPlaybackRows,

    () => drawLast(drawPlayerBar),
    setUpCanvases,
    setUpVisibility,
  ]);
  // A paused song has no frames running that would draw what comes in sight.
  on('plovik:drawer', () => state.isRightPanelOpen && wakeRenderLoop());
}
