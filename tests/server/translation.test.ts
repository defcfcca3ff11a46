import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { inWorld, world } from '../world/control';
import { ask, askJson, core, openServer, stopServer } from './local-server';

const SERVICE = 'translate.googleapis.com';

const post = (route: string, body: unknown) =>
  askJson<{ translations: (string | null)[] }>(route, {}, { method: 'POST', body: JSON.stringify(body) });
const translate = (texts: string[]) => post('/api/translate', { texts, targetLang: 'fr' });
const batch = (target: string, texts: unknown[]) => post('/api/i18n-batch', { target, texts });
const sent = async () =>
  (await world.asked(SERVICE)).map((request) => new URLSearchParams(request.path.split('?')[1]).get('q'));
const answering = (text: string) => ({ body: JSON.stringify([[[text]]]) });
const lines = (count: number) => Array.from({ length: count }, (_, n) => `Line ${n} of a song that goes on`);
const dictionaryFile = (lang: string) => path.join(core.dataDir, 'i18n', `${lang}.json`);

function storeDictionary(lang: string, entries: Record<string, unknown>): void {
  mkdirSync(path.dirname(dictionaryFile(lang)), { recursive: true });
  writeFileSync(dictionaryFile(lang), JSON.stringify(entries));
}

describe.runIf(inWorld)('translation', () => {
  beforeAll(openServer);
  afterAll(stopServer);
  afterEach(() => world.reset());

  test('every line keeps its place when the service merges two and drops a blank one', async () => {
    const song = ['', ...lines(70).with(20, 'This one runs on,'), 'half an emoji \uD83C'];
    const { translations } = await translate(song);
    expect(translations).toEqual(song.map((line) => line && `${line.replace('\uD83C', '\uFFFD')} (fr)`));
    expect(await sent()).not.toContain('');
    expect(await translate([' '])).toEqual({ success: true, translations: [''] });
  });

  test('the second client name is tried; a chunk without an answer fails the whole song', async () => {
    await world.trouble(SERVICE, { status: 429, about: 'dict-chrome-ex' });
    expect((await translate(['a & b + c'])).translations).toEqual(['a & b + c (fr)']);
    await world.trouble(SERVICE, { refused: true, about: 'Line%2069' });
    expect(await translate(lines(70))).toEqual({ success: false, error: 'Translation service unavailable' });
  });

  test('lines stay as they were once the service stops answering for single ones', async () => {
    await world.trouble(SERVICE, { status: 500, about: 'q=two' });
    expect((await translate(['one,', 'two', 'three'])).translations).toEqual(['one, (fr)', 'two', 'three']);
    expect(await sent()).not.toContain('three');
  });

  test('an interface text goes to the service once, and is kept', async () => {
    await world.trouble(SERVICE, { delay: 200 });
    const texts = ['Play', ' Play\n', 'constructor', '__proto__', 7, 'x'.repeat(501)];
    const translations = ['Play (de)', 'Play (de)', 'constructor (de)', '__proto__ (de)', null, null];
    const answers = await Promise.all([batch('de', texts), batch('de', texts)]);
    expect([...answers, await batch('de', texts)]).toEqual(
      Array(3).fill({ success: true, translations, complete: true }),
    );
    expect(await sent()).toEqual(['Play\nconstructor\n__proto__']);
    const stored = '{"Play":"Play (de)","constructor":"constructor (de)","__proto__":"__proto__ (de)"}';
    expect(readFileSync(dictionaryFile('de'), 'utf8')).toBe(stored);
    expect(String((await ask('/api/i18n-batch', { target: 'de' })).body)).toContain(stored);
  });

  test('a text that the service merges costs a few requests, not one for each', async () => {
    const texts = lines(401).with(7, 'Hello,');
    expect((await batch('pt-BR', texts)).translations).toEqual(
      texts.slice(0, 400).map((text) => `${text} (pt-BR)`),
    );
    expect((await sent()).length).toBeLessThan(25);
  });

  test.each([
    ['no answer', { status: 503 }, false],
    ['a garbled one', answering('Pa\uFFFDse'), true],
    ['an endless one', answering('la '.repeat(40)), true],
  ])('%s is not learnt', async (_, trouble, complete) => {
    await world.trouble(SERVICE, trouble);
    expect(await batch('it', ['Pause'])).toEqual({ success: true, translations: [null], complete });
  });

  test('garbled entries of a dictionary are asked for again, and a full one learns nothing', async () => {
    storeDictionary('es', { Play: 'Reproducir', Stop: 'Par\uFFFDr', Next: 7 });
    expect((await batch('es', ['Play', 'Stop'])).translations).toEqual(['Reproducir', 'Stop (es)']);
    expect(readFileSync(dictionaryFile('es'), 'utf8')).toBe('{"Play":"Reproducir","Stop":"Stop (es)"}');

    storeDictionary('sv', Object.fromEntries(lines(20_000).map((line) => [line, 'rad'])));
    expect(await batch('sv', ['Play'])).toMatchObject({ translations: [null], complete: true });
  });

  test('English needs no service, and what is no language code names no file', async () => {
    expect((await batch('en', ['Play', ''])).translations).toEqual(['Play', null]);
    for (const target of ['', 'FR', 'fr_FR', '../library']) {
      expect(await batch(target, ['Play'])).toEqual({ success: false, error: 'bad language' });
      expect((await ask('/api/i18n-batch', { target })).status).toBe(400);
    }
    expect((await ask('/api/i18n-batch', {}, { method: 'PUT' })).status).toBe(405);
    expect(await sent()).toEqual([]);
  });
});
