/** What the listener chose on the first-run page, applied through the page's own controls. */

import { openImport } from '../../page/imports/lists/set-up';
import { setCustomBackground } from '../../page/look/settings/background-settings';
import { byId, el } from '../../page/shell/elements';
import { showToast } from '../../page/shell/toasts';
import { Tm } from '../../page/shell/words';
import type { WelcomeDetail } from '../../shared/bridge/channels';

/** The page's switches and the keys under which the first-run page names them. */
const SWITCHES = {
  plovik_show_local: 'btn-show-local',
  plovik_no_hand_cursor: 'btn-no-hand-cursor',
  plovik_perf_mode: 'btn-perf-mode',
};

let arrived: WelcomeDetail | null = null;
let controlsWired = false;

/** The host hands the answer over once, as soon as the page has loaded: listen before anything else. */
export function awaitWelcomeResult(): void {
  window.hostAPI?.onWelcomeResult((detail) => {
    arrived = detail;
    if (controlsWired) applyArrived();
  });
}

/** Once every control is wired. */
export function applyWelcomeResult(): void {
  controlsWired = true;
  applyArrived();
}

function applyArrived(): void {
  const detail = arrived;
  arrived = null;
  if (!detail) return;
  if (detail.theme) applyLook(detail.theme);
  for (const [key, id] of Object.entries(SWITCHES)) {
    const wanted = detail.toggles?.[key];
    const button = byId(id);
    if (button && wanted !== undefined && button.classList.contains('active') !== wanted) button.click();
  }
  if (detail.toggles?.plovik_custom_bg_enabled && detail.background) {
    setCustomBackground(detail.background);
  }
  if (detail.spotify?.url) void importPlaylist(detail.spotify.url);
  showToast(Tm('Welcome to SELVO!'));
}

function applyLook({ h, b }: NonNullable<WelcomeDetail['theme']>): void {
  const mode = b < 50 ? 'dark' : 'light';
  el.themeModeBtns.find((button) => button.dataset.themeMode === mode)?.click();
  moveSlider(el.sliderHue, h);
  moveSlider(el.sliderBrightness, b);
}

/** Sliders apply while they move and save when they are let go. */
function moveSlider(slider: HTMLInputElement | null, value: number): void {
  if (!slider || !Number.isFinite(value)) return;
  slider.value = String(value);
  slider.dispatchEvent(new Event('input', { bubbles: true }));
  slider.dispatchEvent(new Event('change', { bubbles: true }));
}

async function importPlaylist(url: string): Promise<void> {
  await openImport('spotify');
  const link = byId('spotify-import-url', 'input');
  const target = byId('spotify-import-target', 'select');
  if (!link || !target) return;
  link.value = url;
  target.value = 'new';
  byId('btn-confirm-spotify-import')?.click();
}
