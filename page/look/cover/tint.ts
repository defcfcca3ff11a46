import { byId, el } from '../../shell/elements';
import { analyzeCover } from './cover-analysis';
import { coverOnShow } from './cover-ring';

/** The cover's two colours, for the washes of the player bar and the side drawer. */
export async function tintNowPlaying(address: string): Promise<void> {
  const colours = address ? await analyzeCover(address) : null;
  if (address !== coverOnShow()) return;
  for (const surface of [el.rightPanel, byId('playbar')]) {
    setColour(surface, '--np-c1', colours?.accent);
    setColour(surface, '--np-c2', colours?.accent2 || colours?.accent);
  }
}

function setColour(surface: HTMLElement | null, name: string, colour: string | undefined): void {
  if (colour) surface?.style.setProperty(name, colour);
  else surface?.style.removeProperty(name);
}
