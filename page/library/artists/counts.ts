import { showName } from '../../shell/widgets/show-name';
import { I18N } from '../../shell/words';

/** 1234567 is "1.2M". */
export function compactCount(count: number): string {
  return count.toLocaleString('en', { notation: 'compact', maximumFractionDigits: 1 });
}

/** The services word their counts in English; the words that we know are translated. */
export function showFans(element: Element | null, text: string): void {
  const [, count, kind] = /^(\S+)\s+(fans|subscribers|monthly audience)$/.exec(text) ?? [];
  element?.removeAttribute('data-no-i18n');
  if (kind) I18N.text(element, `{0} ${kind}`, [count]);
  else showName(element, text);
}
