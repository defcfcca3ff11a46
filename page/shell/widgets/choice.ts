/** Marks a button as the chosen one of its row, or as another, for eyes and for screen readers. */
export function markChosen(button: Element, isChosen: boolean): void {
  button.classList.toggle('active', isChosen);
  button.setAttribute('aria-pressed', String(isChosen));
}
