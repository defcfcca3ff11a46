/** Arrow keys, Home and End go through the items of an open menu. */
export function moveThroughMenu(menu: Element, event: KeyboardEvent): void {
  const items = [...menu.children];
  const last = items.length - 1;
  const index = items.indexOf(document.activeElement ?? menu);
  const targets: Record<string, number> = {
    ArrowDown: index < last ? index + 1 : 0,
    ArrowUp: index > 0 ? index - 1 : last,
    Home: 0,
    End: last,
  };
  const target = items[targets[event.key] ?? -1];
  if (!(target instanceof HTMLElement)) return;
  event.preventDefault();
  target.focus();
}
