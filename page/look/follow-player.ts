/** The look follows what the player announces: its cover, and whether it plays. */

import { on } from '../shell/events';
import { state } from '../shell/state';
import { setCoverBg } from './backgrounds/cover-background';
import { refreshMeshCover } from './backgrounds/mesh';
import { applyM3Cover, m3cDraw, m3cEnabled, m3cSetImage, m3cStart } from './cover/cover-ring';
import { tintNowPlaying } from './cover/tint';
import { updateThemeFromState } from './theme';

export function followPlayer(): void {
  on('plovik:cover', (cover) => {
    m3cSetImage(cover);
    void tintNowPlaying(cover);
    refreshMeshCover();
    setCoverBg(cover);
  });
  on('plovik:song-shown', () => updateThemeFromState());
  on('plovik:cover-replaced', (cover) => {
    m3cSetImage(cover);
    updateThemeFromState();
  });

  on('plovik:plays', m3cStart);
  on('plovik:paused', applyM3Cover);
  on('plovik:position', () => {
    if (!state.isPlaying && m3cEnabled()) m3cDraw(performance.now());
  });
}
