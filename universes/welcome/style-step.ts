/** Step 2: a look to start with, ready-made or mixed. The page wears it at once. */

import { byId } from '../../page/shell/elements';
import { coloursOf, FIRST_LOOK, hueName, logoTint, readyMadeLook, type WelcomeLook } from './look';

const SLIDERS = { h: 'wiz-hue', b: 'wiz-brightness', s: 'wiz-saturation' } as const;

/** Answers how to read the look that is chosen now. */
export function setUpStyleStep(): () => WelcomeLook {
  const cards = [...document.querySelectorAll<HTMLElement>('.look-card[data-preset]')];
  let look: WelcomeLook = readyMadeLook(FIRST_LOOK) ?? mixed();

  const wear = (next: WelcomeLook) => {
    look = next;
    for (const card of cards) {
      const chosen = card.dataset.preset === look.preset;
      card.classList.toggle('selected', chosen);
      card.setAttribute('aria-checked', String(chosen));
    }
    label('wiz-hue', `${hueName(look.h)} (${look.h}°)`);
    label('wiz-brightness', `${look.b}%`);
    label('wiz-saturation', `${look.s}%`);
    const root = document.documentElement.style;
    for (const [token, colour] of Object.entries(coloursOf(look))) root.setProperty(token, colour);
    byId('wiz-logo')?.setAttribute('style', `color: ${logoTint(look)}`);
  };

  for (const card of cards) {
    card.addEventListener('click', () => {
      const chosen = readyMadeLook(card.dataset.preset ?? '');
      if (!chosen) return;
      // A slider that can't go as low stands at its end; the look keeps its own value.
      for (const [part, id] of Object.entries(SLIDERS)) {
        const slider = byId(id, 'input');
        if (slider) slider.value = String(chosen[part as keyof typeof SLIDERS]);
      }
      wear(chosen);
    });
  }
  for (const id of Object.values(SLIDERS)) byId(id)?.addEventListener('input', () => wear(mixed()));
  wear(look);
  return () => look;
}

function mixed(): WelcomeLook {
  const value = (id: string) => Number(byId(id, 'input')?.value ?? 0);
  return { preset: 'custom', h: value(SLIDERS.h), b: value(SLIDERS.b), s: value(SLIDERS.s) };
}

function label(id: string, text: string): void {
  byId(`${id}-label`)?.replaceChildren(text);
}
