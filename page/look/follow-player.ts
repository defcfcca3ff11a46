/** The look follows what the player announces: its cover, and whether it plays. */

import { on } from '../shell/events';
import { setCoverBg } from './backgrounds/cover-background';
import { refreshMeshCover } from './backgrounds/mesh';
import { applyM3Cover, m3cSetImage } from './cover/cover-ring';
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
    void tintNowPlaying(cover);
    updateThemeFromState();
  });

  on('plovik:paused', applyM3Cover);
}
