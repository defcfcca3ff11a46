/** Settings → Interface → Language, and the two texts of the markup that no walk through the page reaches. */

import { byId } from '../elements';
import { on } from '../events';
import { showToast } from '../toasts';
import { setUpLanguagePicker } from '../widgets/language-picker';
import { I18N, T, Tm } from '../words';
import { setLang } from './translation';

export function setUpLanguageRow(): void {
  let picks = 0;
  const switchTo = async (code: string) => {
    const pick = ++picks;
    byId('ui-lang-trigger')?.classList.add('is-busy');
    const isWhole = await setLang(code);
    if (pick !== picks) return;
    byId('ui-lang-trigger')?.classList.remove('is-busy');
    if (isWhole) return;
    showToast(
      Tm("Couldn't reach the translation service. What is missing stays in English for now."),
      'warning',
    );
  };
  setUpLanguagePicker('ui-lang', I18N.lang, (code) => {
    if (code !== I18N.lang) void switchTo(code);
  });
  translateSkippedTexts();
  on('plovik:i18n', translateSkippedTexts);
}

function translateSkippedTexts(): void {
  const badge = byId('artist-verified-badge');
  badge?.setAttribute('aria-label', T('Verified artist'));
  badge?.querySelector('title')?.replaceChildren(T('Verified artist'));
  const lines = [
    T('First line of the lyrics...'),
    T('Second line of the lyrics...'),
    '',
    T('Chorus starts here...'),
  ];
  byId('custom-lyrics-textarea')?.setAttribute('placeholder', lines.join('\n'));
}
