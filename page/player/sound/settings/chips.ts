/** What the chips of sound presets and of named speeds share. */

import { make } from '../../../library/make';
import { icon } from '../../../shell/icons';
import { I18N } from '../../../shell/words';

/** The focus stays at its place among the controls, also when its own chip is gone. */
export function replaceChips(box: HTMLElement | null, chips: readonly HTMLElement[]): void {
  const controls = () => [...(box?.querySelectorAll<HTMLElement>('[tabindex], button') ?? [])];
  const place = controls().findIndex((control) => control.matches(':focus'));
  box?.replaceChildren(...chips);
  if (place >= 0) (controls()[place] ?? controls().at(-1))?.focus();
}

/** A small button inside a chip; its name tells more than its tooltip where that is short. */
export function chipTool(symbol: string, tooltip: string, name: string, run: () => void): HTMLElement {
  const button = make('button', 'preset-tool', icon(symbol));
  button.title = I18N.T(tooltip);
  button.ariaLabel = I18N.T(name);
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    run();
  });
  return button;
}
