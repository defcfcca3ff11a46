import { expect, test } from 'vitest';
import type { PageUpdateStatus } from './status';
import { bannerWords, rowWords } from './words';

test('the row speaks of what matters most', () => {
  // Each state comes before all that follow it.
  const states: [PageUpdateStatus, hint: RegExp, action: string][] = [
    [{ off: true }, /^Version de test/, ''],
    [{ downloading: '2.5.0' }, /^Téléchargement de SELVO 2.5.0…/, ''],
    [{ ready: '2.4.0' }, /^SELVO 2.4.0 est prête/, 'Redémarrer'],
    [{ installing: true }, /^Téléchargement de la nouvelle application/, ''],
    [{ permission: true }, /^Autorise SELVO/, 'Installer'],
    [{ native: '3.0.0', installer: true }, /^SELVO 3.0.0 est téléchargée/, 'Redémarrer'],
    [{ native: '3.0.0', mac: true }, /glisse-la dans Applications/, 'Télécharger la mise à jour'],
    [{ apk: '3.1.0' }, /^L’application SELVO 3.1.0/, 'Installer'],
    [{ checking: true }, /^Recherche/, ''],
    [{ failed: true }, /ne répond pas/, 'Réessayer'],
    [{ checked: true }, /^À jour/, 'Rechercher'],
    [{}, /^Les nouveautés/, 'Rechercher'],
  ];
  states.forEach(([, hint, action], index) => {
    const rest = states.slice(index).map(([state]) => state);
    const words = rowWords(Object.assign({}, ...rest.reverse()), false);
    expect(words).toEqual({ hint: expect.stringMatching(hint), action });
  });
});

test.each<[PageUpdateStatus, boolean, string | null]>([
  [{ ready: '2.3.0', native: '3.0.0' }, false, 'Nouvelle version prête / Redémarrer'],
  [{ ready: '2.3.0' }, true, 'Nouvelle version prête / Mettre à jour'],
  [{ native: '3.0.0' }, false, 'Nouvelle application à installer / Télécharger'],
  [{ native: '3.0.0', installer: true }, false, 'Nouvelle version prête / Redémarrer'],
  [{ native: '3.0.0', mac: true }, false, 'Mise à jour disponible / Télécharger la mise à jour'],
  [{ native: '3.0.0', apk: '3.0.0' }, true, 'Nouvelle application à installer / Installer'],
  [{ apk: '3.0.0' }, true, 'Nouvelle application à installer / Installer'],
  [{ apk: '3.0.0', installing: true }, true, null],
  [{ checked: true }, false, null],
])('the banner for %j (phone: %s) says %s', (status, isPhone, expected) => {
  const words = bannerWords(status, isPhone);
  expect(words && `${words.title} / ${words.action}`).toBe(expected);
});
