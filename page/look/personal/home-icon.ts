/** A picture in place of the compass on the Home button. */

import { isVideo } from '../../shell/covers/own-media';
import { byId } from '../../shell/elements';
import { follow, set } from '../../shell/storage/settings';
import { showToast } from '../../shell/toasts';
import { markChosen } from '../../shell/widgets/choice';
import { Tm } from '../../shell/words';

const CLASSIC = 'classic';
const HOME_ICONS = new Map([
  ['plovik', '../assets/icon.svg'],
  ['selvo-mark', '../assets/mark.svg'],
]);

/** The setting holds the id of a choice, or the address of a picture of the listener's own. */
function homeIconSrc(value: string): string | undefined {
  return /^(?:file|https?|data|blob):/.test(value) ? value : HOME_ICONS.get(value);
}

function applyHomeAppIcon(value: string): void {
  const address = homeIconSrc(value);
  const picture = byId('nav-home-app-icon');
  if (address) picture?.setAttribute('src', address);
  else picture?.removeAttribute('src');
  picture?.classList.toggle('hidden', !address);
  byId('nav-discover')?.classList.toggle('has-app-icon', Boolean(address));
  for (const choice of choices()) markChosen(choice, choice.dataset.homeIcon === (address ? value : CLASSIC));
}

async function pickOwnIcon(): Promise<void> {
  const address = await window.hostAPI?.pickMedia();
  if (!address) return;
  if (isVideo(address)) showToast(Tm('Pick an image for the icon'));
  else set('homeIcon', address);
}

function choices(): NodeListOf<HTMLElement> {
  return document.querySelectorAll('[data-home-icon]');
}

export function setUpHomeIconPicker(): void {
  for (const choice of choices()) {
    choice.addEventListener('click', () => set('homeIcon', choice.dataset.homeIcon ?? CLASSIC));
  }
  const own = byId('btn-pick-custom-home-icon');
  own?.classList.toggle('hidden', !window.hostAPI);
  own?.addEventListener('click', () => void pickOwnIcon());
  // The choice stays stored: the file may be back at the next start.
  byId('nav-home-app-icon')?.addEventListener('error', () => applyHomeAppIcon(CLASSIC));
  follow('homeIcon', applyHomeAppIcon);
}
