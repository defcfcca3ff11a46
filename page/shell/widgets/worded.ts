import { I18N, type TranslatableMessage } from '../words';

/** A plain text is shown as it is in every language; a message follows the language. */
export type Words = TranslatableMessage | string;

export function worded<Target extends HTMLElement>(element: Target, words: Words): Target {
  element.dataset.noI18n = '';
  if (typeof words === 'string') element.textContent = words;
  else I18N.text(element, words);
  return element;
}
