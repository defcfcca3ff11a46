import { I18N, type OwnText, type TranslatableMessage } from '../words';
import { make } from './make';

/** A piece of text that follows the language. */
export function line(
  className: string,
  words: OwnText | TranslatableMessage,
  ...values: unknown[]
): HTMLElement {
  const element = make('span', className);
  I18N.text(element, words, values);
  return element;
}
