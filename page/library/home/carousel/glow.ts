/** The light behind the carousel, in the colours of the cover in its middle. */

import { getCoverDominantColors } from '../../../look/cover/dominant-colours';
import { byId } from '../../../shell/elements';
import { get } from '../../../shell/storage/settings';
import { isHomeShown } from '../layout';
import { availableModes } from './modes';

let wanted = '';

/** Two layers take turns, so that one light fades into the next. An empty address puts it out. */
export async function setHomeAmbient(address: string): Promise<void> {
  if (address === wanted) return;
  wanted = address;
  const colours = address ? await getCoverDominantColors(address) : null;
  if (address !== wanted) return;
  const layers = [...document.querySelectorAll<HTMLElement>('#home-ambient > div')];
  const next = colours && layers.find((layer) => !layer.classList.contains('on'));
  if (next) next.style.background = `${spot(colours[0], '28% 35%')}, ${spot(colours[1], '72% 65%')}`;
  for (const layer of layers) layer.classList.toggle('on', layer === next);
}

function spot(colour: string, centre: string): string {
  return `radial-gradient(circle max(550px, 40vw) at ${centre}, ${colour}, transparent 68%)`;
}

export function syncHomeAmbientVisibility(): void {
  const isOn = isHomeShown() && availableModes().length > 0 && get('homeLight');
  byId('home-ambient')?.classList.toggle('hidden', !isOn);
}
