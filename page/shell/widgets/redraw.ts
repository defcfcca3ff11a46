/** Draws a list of controls anew. The focus stays at its place in it, also when its own control is gone. */
export function redraw(list: HTMLElement | null, items: readonly HTMLElement[]): void {
  const controls = () => [...(list?.querySelectorAll<HTMLElement>('[tabindex], button, a[href]') ?? [])];
  const place = controls().findIndex((control) => control.matches(':focus'));
  list?.replaceChildren(...items);
  if (place >= 0) (controls()[place] ?? controls().at(-1))?.focus();
}
