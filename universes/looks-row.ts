/** The ready-made looks as a row of radio buttons, for the chooser and for Settings. */

import { currentLook, type LookPreset, lookSwatch } from './looks';

export function drawLooksRow(
  row: Element,
  looks: readonly LookPreset[],
  press: (look: LookPreset) => void,
): void {
  const buttons = looks.map((look) => {
    const button = document.createElement('button');
    button.className = 'look';
    button.dataset.preset = look.id;
    button.setAttribute('role', 'radio');
    button.title = look.name;
    const swatch = document.createElement('i');
    swatch.style.background = lookSwatch(look);
    const name = document.createElement('span');
    name.textContent = look.name;
    button.append(swatch, name);
    button.addEventListener('click', () => {
      press(look);
      markLooksRow(row);
    });
    return button;
  });
  row.replaceChildren(...buttons);
  markLooksRow(row);
}

export function markLooksRow(row: Element): void {
  const current = currentLook()?.id;
  for (const button of row.querySelectorAll<HTMLElement>('[data-preset]')) {
    const isChosen = button.dataset.preset === current;
    button.classList.toggle('active', isChosen);
    button.setAttribute('aria-checked', String(isChosen));
  }
}
