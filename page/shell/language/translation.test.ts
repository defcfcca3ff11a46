// @vitest-environment happy-dom

import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const SEED = {
  History: 'Historique',
  Play: 'Lire',
  'Up next': 'À suivre',
  '{0} songs': '{0} titres',
  '0 songs': '0 titre',
  '{0} tracks ({1})': '{0} titres ({1})',
  '0 tracks ({1})': '0 titre ({1})',
  'Play {0}': 'Écouter {0}',
  '{0}%': '{0}\u00a0%',
  '{0}x': '{0}x',
  'Could not move files: {0}': 'Déplacement impossible ({0})',
};
const MARKUP = `<h1> History </h1><button title="Play">12 songs</button><p data-i18n>Play</p>
  <b data-i18n data-no-i18n>History</b><div id="lyrics-container"></div><main></main>`;

const server = vi.hoisted(() => ({ isDown: false, batches: [] as string[][], requests: 0 }));
vi.mock('../api', () => ({
  async api(_: string, { body }: { body?: { target: string; texts: string[] } }) {
    server.requests++;
    if (!body) return { success: true, translations: { Kept: 'Behalten' } };
    server.batches.push(body.texts);
    await new Promise((resolve) => setTimeout(resolve, 100));
    const translations = body.texts.map((text) => (server.isDown ? null : `${text} (${body.target})`));
    return { success: true, translations, complete: !server.isDown };
  },
}));

let leave = async () => {};
const pass = (milliseconds = 1000) => vi.advanceTimersByTimeAsync(milliseconds);
const at = (selector: string) => document.querySelector(selector) as HTMLElement;
const shown = (...selectors: string[]) => selectors.map((selector) => at(selector).textContent);

async function start(stored?: string) {
  await leave();
  if (stored) localStorage.setItem('plovik_ui_lang', stored);
  const language = localStorage.getItem('plovik_ui_lang');
  document.body.innerHTML = MARKUP;
  vi.resetModules();
  const page = { ...(await import('./translation')), ...(await import('../words')) };
  page.startTranslation([SEED]);
  const firstPaint = at('h1').textContent;
  void page.connect();
  await pass(0);
  leave = async () => {
    const chosen = localStorage.getItem('plovik_ui_lang') ?? language;
    await page.setLang('en');
    if (chosen) localStorage.setItem('plovik_ui_lang', chosen);
    leave = async () => {};
  };
  const switchTo = async (code: string) => (await Promise.all([page.setLang(code), pass()]))[0];
  return { ...page, firstPaint, switchTo };
}

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  Object.assign(server, { isDown: false, batches: [], requests: 0 });
});
afterEach(async () => {
  await leave();
  vi.useRealTimers();
});

test('the first start is French, also where code writes English, but not in names and sung words', async () => {
  const { firstPaint, Tf, I18N } = await start();
  expect([firstPaint, at('button').title]).toEqual([' Historique ', 'Lire']);
  at('main').innerHTML = '<i title="Play">Up next</i><u>Up next, please</u><s></s>';
  at('#lyrics-container').innerHTML = '<div>History</div>';
  I18N.text(at('s'), '{0}', ['History']);
  await pass();
  expect(shown('button', 'i', 'u')).toEqual(['12 titres', 'À suivre', 'Up next, please']);
  expect(shown('b', 's', '#lyrics-container')).toEqual(['History', 'History', 'History']);
  expect([0, 2].map((count) => Tf('{0} songs', [count]))).toEqual(['0 titre', '2 titres']);
  expect(Tf('{0} tracks ({1})', [0, '0 B'])).toBe('0 titre (0 B)');
  expect(server.batches).toEqual([]);
});

test('measures are written the French way, and back', async () => {
  const { switchTo } = await start();
  at('main').innerHTML = '<i>50%</i><u>1.25x</u><s>7.1</s>';
  await pass();
  expect(shown('i', 'u', 's')).toEqual(['50\u00a0%', '1,25x', '7.1']);
  await switchTo('en');
  expect(shown('i', 'u', 's')).toEqual(['50%', '1.25x', '7.1']);
});

test.each([
  ['12 songs', '12 titres'],
  ['Could not move files: EACCES: /home/ana', 'Déplacement impossible (EACCES: /home/ana)'],
  ['No song called Low Water: sorry', 'No song called Low Water: sorry'],
])('the server’s "%s" reads "%s", and is not sent out', async (error, shown) => {
  const { translateIfKnown } = await start();
  expect(translateIfKnown(error)).toBe(shown);
  await pass();
  expect(server.batches).toEqual([]);
});

test('every label follows a switch, and neither names nor numbers are sent', async () => {
  const { switchTo, T, I18N } = await start();
  at('main').innerHTML = `<i>${T('Up next')}</i><u>My diary</u><s></s>`;
  I18N.text(at('s'), 'Play {0}', ['Low Water']);
  const labels = () => shown('h1', 'button', 'p', 'i', 's').join('|');

  expect(await switchTo('ar')).toBe(true);
  expect(labels()).toBe(' History (ar) |12 songs (ar)|Play (ar)|Up next (ar)|Play Low Water (ar)');
  expect(server.batches.flat().sort()).toEqual(['History', 'Play', 'Play {0}', 'Up next', '{0} songs']);
  expect(document.querySelector('.ui-rtl h1[data-i18n-bidi]')).not.toBeNull();

  server.requests = 0;
  await switchTo('en');
  expect(labels()).toBe(' History |12 songs|Play|Up next|Play Low Water');
  expect(server.requests).toBe(0);
});

test('what code has written over is no longer the markup, unless the place is marked', async () => {
  const { switchTo } = await start('de');
  at('h1').textContent = 'My diary';
  at('p').textContent = 'Something new';
  await pass();
  await switchTo('es');
  expect(shown('h1', 'p')).toEqual(['My diary', 'Something new (es)']);
});

test('a mark holds in the middle of names, and what the server has kept is not asked for', async () => {
  await start('de');
  at('main').innerHTML = '<div data-no-i18n><i data-i18n>Kept</i><u>Kept</u></div>';
  await pass();
  expect(shown('i', 'u')).toEqual(['Behalten', 'Kept']);
  expect(server.batches.flat()).not.toContain('Kept');
});

test('a service that is down is left alone for a minute, then asked again', async () => {
  const { switchTo, ready } = await start();
  server.isDown = true;
  expect(await switchTo('de')).toBe(false);
  server.isDown = false;
  await ready('A message does not wait');
  await pass(58_000);
  expect([server.batches.length, at('h1').textContent]).toEqual([1, ' History ']);
  await pass(2000);
  expect(at('h1').textContent).toBe(' History (de) ');
});

test('the network coming back ends that minute early', async () => {
  const { switchTo } = await start();
  server.isDown = true;
  await switchTo('de');
  server.isDown = false;
  window.dispatchEvent(new Event('online'));
  await pass();
  expect(at('h1').textContent).toBe(' History (de) ');
});

test('a message waits for its words, and the often shown ones come with the page', async () => {
  const { switchTo, known, ready, T } = await start();
  known(['Added to queue']);
  await switchTo('de');
  expect(T('Added to queue')).toBe('Added to queue (de)');
  const [message] = await Promise.all([ready('Undo').then(() => T('Undo')), pass()]);
  expect(message).toBe('Undo (de)');
});

test('of two switches only the later one is learned, and it is there at the next first paint', async () => {
  const { setLang, switchTo } = await start();
  void setLang('de');
  await pass(60);
  await switchTo('es');
  await pass(2000);
  server.isDown = true;
  expect((await start()).firstPaint).toBe(' History (es) ');
  expect((await start('it')).firstPaint).toBe(' History ');
});
