import { make } from '../../page/shell/widgets/make';

const STEPS = new Map([
  ['ArrowLeft', -1],
  ['ArrowUp', -1],
  ['ArrowRight', 1],
  ['ArrowDown', 1],
]);

/** A segmented choice: one stop for Tab, and the arrows go round in it. `mark` shows what is chosen. */
export function radioGroup<Value>(
  name: string,
  choices: readonly (readonly [Value, string])[],
  choose: (value: Value) => void,
): { element: HTMLElement; mark(chosen: unknown): void } {
  const buttons = choices.map(([value, label], index) => {
    const button = make('button', '', label);
    button.role = 'radio';
    button.addEventListener('click', () => choose(value));
    button.addEventListener('keydown', (event) => {
      const step = STEPS.get(event.key);
      if (!step) return;
      event.preventDefault();
      const next = buttons.at((index + step) % buttons.length);
      next?.focus();
      next?.click();
    });
    return button;
  });
  const element = make('div', 'segmented', ...buttons);
  element.role = 'radiogroup';
  element.ariaLabel = name;

  const mark = (chosen: unknown) => {
    const place = choices.findIndex(([value]) => value === chosen);
    for (const [index, button] of buttons.entries()) {
      button.classList.toggle('active', index === place);
      button.ariaChecked = String(index === place);
      button.tabIndex = index === Math.max(place, 0) ? 0 : -1;
    }
  };
  return { element, mark };
}
