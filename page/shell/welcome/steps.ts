/** The first-run page's five steps, of which one is on show. */

import { byId } from '../elements';

const COUNT = 5;
const OUT_MS = 200;
const IN_MS = 250;

let step = 1;
let busy = false;

export function currentStep(): number {
  return step;
}

/** `onArrival` runs when the new step has come in sight. */
export function setUpSteps(onArrival: (step: number) => void): void {
  for (const button of document.querySelectorAll('[data-step-by]')) {
    button.addEventListener('click', () => {
      const by = Number(button.getAttribute('data-step-by'));
      goTo(step + by, onArrival);
    });
  }
  markStep();
}

function goTo(target: number, onArrival: (step: number) => void): void {
  const from = byId(`step-${step}`);
  const to = byId(`step-${target}`);
  if (busy || target === step || !from || !to) return;
  busy = true;
  const [away, toward] = target > step ? ['left', 'right'] : ['right', 'left'];
  step = target;
  from.dataset.leaving = away;
  markStep();
  setTimeout(() => {
    delete from.dataset.leaving;
    from.classList.add('hidden');
    to.dataset.coming = toward;
    to.classList.remove('hidden');
    byId('wiz-card')?.scrollTo(0, 0);
    onArrival(step);
    setTimeout(() => {
      delete to.dataset.coming;
      busy = false;
    }, IN_MS);
  }, OUT_MS);
}

/** The card's width and the dots follow this mark. */
function markStep(): void {
  document.body.dataset.step = String(step);
  for (const dots of document.querySelectorAll('.wiz-dots')) {
    const marks = Array.from({ length: COUNT }, (_, index) => {
      const dot = document.createElement('i');
      dot.classList.toggle('active', index + 1 === step);
      return dot;
    });
    dots.replaceChildren(...marks);
  }
}
