import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DiscordActivity } from './activity';
import { Presence } from './presence';

const NOW = 1_800_000_000;
const SITE = { label: 'Découvrir Selvo', url: 'https://selvo.example' };
const FILM = { on: true, film: true, filmTitle: true, filmDetails: '{titre} ({app})', filmState: '' };

let shown: DiscordActivity | undefined;
let shownAs: string;
let presence: Presence;

beforeEach(() => {
  vi.useFakeTimers({ now: NOW * 1000 + 700 });
  vi.stubGlobal('SELVO_DEV_SERVER', SITE.url);
  vi.stubGlobal('SELVO_DEV_DISCORD_ID', '1'.repeat(18));
  presence = new Presence({
    show: (activity, id) => ([shown, shownAs] = [activity, id]),
    clear: () => (shown = undefined),
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const watch = (title: string, playing = true, path = '/regarder/x') =>
  presence.followFilm({ path, title: `Regarder ${title} · Selvo`, playing });

test.each<[object, keyof DiscordActivity, unknown]>([
  [{ details: 'A' }, 'details', 'A '],
  [{ details: '\n\0' }, 'details', 'Selvo Music'],
  [{ details: `${'a'.repeat(127)}🎵` }, 'details', 'a'.repeat(127)],
  [{ state: ' a\r\n b ' }, 'state', 'a b'],
  [{ state: '' }, 'state', undefined],
  [{ type: 1 }, 'type', 2],
  [{ time: 'bar', position: 64.9, duration: 200.5 }, 'timestamps', { start: NOW - 64, end: NOW + 136 }],
  [{ time: 'bar', position: -3, duration: 0 }, 'timestamps', { start: NOW }],
  [{ time: 'elapsed', position: 64, duration: 200 }, 'timestamps', { start: NOW - 64 }],
  [{ time: 'none', position: 64 }, 'timestamps', undefined],
  [{ thumbnail: 'HTTPS://a/b', largeText: 'X' }, 'assets', { large_image: 'HTTPS://a/b', large_text: 'X ' }],
  [{ thumbnail: 'http://127.0.0.1:1/a?token=t', largeText: 'Album' }, 'assets', undefined],
  [{ thumbnail: 'https://a/'.padEnd(301, 'b') }, 'assets', undefined],
  [{ url: 'https://a/b' }, 'buttons', [{ label: 'Écouter', url: 'https://a/b' }, SITE]],
  [{ url: 'https://a/'.padEnd(513, 'b') }, 'buttons', [SITE]],
  [{ url: 'file:///a', selvoButton: false }, 'buttons', undefined],
  [{ details: undefined, title: 'Bare', isPlaying: true }, 'timestamps', { start: NOW }],
  [{ details: undefined, title: 'Bare' }, 'state', 'Selvo Music'],
])('%j gives its %s', (request, field, expected) => {
  presence.showMusic({ details: 'Song', ...request });
  expect(shown?.[field]).toEqual(expected);
});

test.each([
  ['123', '1'.repeat(18)],
  ['2'.repeat(17), '2'.repeat(17)],
])('the application %s is shown as %s', (clientId, expected) => {
  presence.showMusic({ details: 'Song', clientId });
  expect(shownAs).toBe(expected);
});

test('the film universe keeps the music out, and forgets its settings when it is left', () => {
  presence.showMusic({ details: 'Song' });
  watch('Accueil', true, '/regarder-plus-tard');
  presence.configureFilm(FILM);
  presence.showMusic({ details: 'Song' });
  expect(shown).toBeUndefined();

  watch('$& · {app}');
  presence.clearMusic();
  expect(shown?.details).toBe('$& · {app} (SELVO)');
  presence.configureFilm({ ...FILM, filmTitle: 'yes' });
  expect(shown).toMatchObject({ type: 3, details: 'Un film ou une série', state: 'Sur SELVO' });

  presence.followFilm(null);
  expect(shown).toBeUndefined();
  presence.showMusic({ details: 'Song' });
  presence.configureFilm(FILM);
  expect(shown?.details).toBe('Song');
  watch('Orbite');
  expect(shown).toBeUndefined();
});

test('a film’s time runs while it plays, and starts again after a pause or with another title', () => {
  const long = 'o'.repeat(140);
  watch(long);
  presence.configureFilm(FILM);
  const starts = [() => watch(long), () => watch(long, false), () => watch(long), () => watch('Orbite')].map(
    (step) => {
      vi.advanceTimersByTime(10_000);
      step();
      return shown?.timestamps?.start;
    },
  );
  expect(starts).toEqual([NOW, undefined, NOW + 30, NOW + 40]);
});
