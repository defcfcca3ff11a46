import { byId } from '../shell/elements';

/** Opens and closes the drop-down NAME-dropdown; answers how to close it. */
export function setUpDropdown(name: string): () => void {
  const dropdown = byId(`${name}-dropdown`);
  const trigger = byId(`${name}-trigger`);
  const setOpen = (isOpen: boolean) => {
    dropdown?.classList.toggle('open', isOpen);
    trigger?.setAttribute('aria-expanded', String(isOpen));
  };
  const close = () => setOpen(false);
  trigger?.addEventListener('click', () => {
    setOpen(!dropdown?.classList.contains('open'));
    byId(`${name}-menu`)?.scrollIntoView({ block: 'nearest' });
  });
  document.addEventListener('click', ({ target }) => {
    if (target instanceof Node && !dropdown?.contains(target)) close();
  });
  document.addEventListener('keydown', ({ key }) => key === 'Escape' && close());
  return close;
}

/** Marks the chosen one of the menu's options. */
export function markOption(name: string, value: string): void {
  for (const option of byId(`${name}-menu`)?.querySelectorAll<HTMLElement>('.m3-dropdown-option') ?? []) {
    const isChosen = option.dataset.value === value;
    option.classList.toggle('selected', isChosen);
    option.setAttribute('aria-selected', String(isChosen));
  }
}
