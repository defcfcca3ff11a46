/** A picture in place of the compass on the Home button. */

import { isStorableAddress } from '../../../shared/outside-values';
import { isVideo, pickOwnMedia } from '../../shell/covers/own-media';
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

/**
 * The setting holds the id of a choice, or the address of a file that was picked here: no backup brings one. It needn't
 * stand among the picked ones, since earlier versions didn't note an icon there.
 */
function homeIconSrc(value: string): string | undefined {
  return value.startsWith('file:') && isStorableAddress(value) ? value : HOME_ICONS.get(value);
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
  const address = await pickOwnMedia();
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
