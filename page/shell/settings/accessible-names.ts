/**
 * Gives switches, sliders and dialogs the names that stand beside them on screen, by reference, so that the
 * names follow the interface language. Also for what is added to the page later.
 */

let labels = 0;

export function nameControls(): void {
  labelAll();
  let frame = 0;
  const observer = new MutationObserver((changes) => {
    if (frame || !changes.some(mayBringControls)) return;
    frame = requestAnimationFrame(() => {
      frame = 0;
      labelAll();
    });
  });
  observer.observe(document.body, { childList: true, subtree: true });
}

/** Texts and song rows change all the time, and hold nothing that wants a name. */
function mayBringControls({ target, addedNodes }: MutationRecord): boolean {
  const isSongs = target instanceof Element && target.closest('.song-list');
  return !isSongs && [...addedNodes].some((node) => node instanceof Element);
}

function labelAll(): void {
  const labelled = new Set([...document.querySelectorAll('label')].map(({ htmlFor }) => htmlFor));
  for (const control of document.querySelectorAll<HTMLElement>('.effect-switch-btn:not([data-named])')) {
    control.dataset.named = '';
    labelByRow(control, labelled);
    followSwitch(control);
  }
  const sliders = 'input[type="range"]:not([aria-label], [aria-labelledby])';
  for (const slider of document.querySelectorAll<HTMLElement>(sliders)) labelByRow(slider, labelled);
  for (const card of document.querySelectorAll('.modal-backdrop > :first-child:not([role])')) {
    card.setAttribute('role', 'dialog');
    card.setAttribute('aria-modal', 'true');
    labelBy(card, card.querySelector('h2, h3'));
  }
}

function labelByRow(control: HTMLElement, labelled: Set<string>): void {
  const hasName = control.matches('[aria-label], [aria-labelledby]');
  if (hasName || (control.id && labelled.has(control.id))) return;
  labelBy(control, control.closest('.setting-item')?.querySelector('.setting-name'));
}

function labelBy(element: Element, label: Element | null | undefined): void {
  if (!label) return;
  label.id ||= `a11y-label-${++labels}`;
  element.setAttribute('aria-labelledby', label.id);
}

function followSwitch(control: HTMLElement): void {
  const show = () => control.setAttribute('aria-checked', String(control.classList.contains('active')));
  control.setAttribute('role', 'switch');
  show();
  new MutationObserver(show).observe(control, { attributeFilter: ['class'] });
}
