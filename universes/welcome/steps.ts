/** The first-run page's five steps, of which one is on show. */

import { byId } from '../../page/shell/elements';

const OUT_MS = 200;
const IN_MS = 250;

let step = 1;
let busy = false;

export function currentStep(): number {
  return step;
}

/** `onArrival` runs when another step has come in sight. */
export function setUpSteps(onArrival: () => void): void {
  for (const button of document.querySelectorAll<HTMLElement>('[data-go]')) {
    button.addEventListener('click', () => goTo(Number(button.dataset.go), onArrival));
  }
}

function goTo(target: number, onArrival: () => void): void {
  const from = byId(`step-${step}`);
  const to = byId(`step-${target}`);
  const card = byId('wiz-card');
  if (busy || target === step || !from || !to || !card) return;
  busy = true;
  const forward = target > step;
  const leaving = forward ? 'leave-left' : 'leave-right';
  const coming = forward ? 'enter-right' : 'enter-left';
  step = target;
  from.classList.add(leaving);
  // The card takes the next step's width at once.
  card.dataset.step = String(step);
  setTimeout(() => {
    from.classList.remove(leaving);
    from.classList.add('hidden');
    to.classList.remove('hidden');
    to.classList.add(coming);
    card.scrollTop = 0;
    // The pressed button has gone with its step: the keyboard goes on from the new one's top.
    to.tabIndex = -1;
    to.focus({ preventScroll: true });
    onArrival();
    setTimeout(() => {
      to.classList.remove(coming);
      busy = false;
    }, IN_MS);
  }, OUT_MS);
}
