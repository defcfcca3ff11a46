import { icon } from '../../../shell/icons';
import { make } from '../../../shell/widgets/make';
import { isSecondClick } from '../../../shell/widgets/second-click';
import { type OwnText, T } from '../../../shell/words';

/** A small button inside a preset's chip, which it doesn't press. */
export function chipTool(symbol: string, tooltip: OwnText, name: OwnText, run: () => void): HTMLElement {
  const button = make('button', 'preset-tool', icon(symbol));
  button.title = T(tooltip);
  button.ariaLabel = T(name);
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    if (!isSecondClick(event)) run();
  });
  return button;
}
