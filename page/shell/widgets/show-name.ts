/** Titles, artists, albums and playlist names are shown as they are: "History" is a song here, not a menu entry. */

import { I18N, type OwnText } from '../words';

/** `ownWords` stand in for a missing name, and are translated. */
export function showName(
  element: Element | null | undefined,
  name: string | null | undefined,
  ownWords: OwnText = '',
): void {
  if (!element) return;
  element.toggleAttribute('data-no-i18n', Boolean(name));
  if (name) element.textContent = name;
  else I18N.text(element, ownWords);
}
