import { describe, expect, test } from 'vitest';
import { fromSite } from './clean';
import { empty, merge, parse, record, same, view } from './record';

const DAY = 86_400_000;
const NOW = 1000 * DAY;
const item = (name: string, more = {}) => ({ url: `/${name}`, title: name, ...more });
const site = (...names: string[]) => fromSite({ watchlist: names.map((name) => item(name)) });
const docOf = (watchlist: object) => parse({ l: { watchlist } }, NOW);
const titles = (items: { title: string }[]) => items.map(({ title }) => title).join('');

describe('cleaning', () => {
  test('of too many positions the latest stay', () => {
    const positions = Array.from({ length: 301 }, (_, n) => [`position_${n}`, [n, { time: 5 }]]);
    const { q } = parse({ q: Object.fromEntries(positions) }, NOW);
    expect([Object.keys(q).length, q.position_0]).toEqual([300, undefined]);
  });

  test('a snapshot keeps the first of each title, in the fields that merges compare', () => {
    const { watchlist } = fromSite({
      watchlist: [
        { episode: 3, id: 0, junk: 1, title: `<b>"\`\\${'x'.repeat(300)}`, url: '/a', lastEpisode: '4' },
        item('a'),
        { url: '//elsewhere.example' },
        { url: 'http://plain.example/' },
        { url: "/it's" },
        { url: 'https://site.example/b', cover: 'javascript:1', id: 1.5 },
        null,
      ],
    });
    expect(JSON.stringify(watchlist)).toBe(
      `[{"url":"/a","title":"b${'x'.repeat(199)}","id":0,"episode":3},{"url":"https://site.example/b","title":""}]`,
    );
  });

  test('no name of a season is special, and only position keys are taken for positions', () => {
    const given = JSON.parse(
      '{"p":{"7":{"__proto__":2,"constructor":3,"a b":1},"x":{"s":1},"8":{"s":-1}},"q":{"position_v":{"time":5},"token":{"time":5}}}',
    );
    const { p, q } = view(record(empty(), null, fromSite(given), NOW).doc);
    expect(JSON.stringify({ p, q })).toBe(
      '{"p":{"7":{"__proto__":2,"constructor":3}},"q":{"position_v":{"time":5,"duration":0,"updatedAt":0}}}',
    );
  });

  test.each([
    ['an item of any age', '/a', [0, item('a')], 0],
    ['a date too far ahead', '/a', [NOW + 3 * DAY, item('a')], NOW + DAY],
    ['an item under a foreign key', '/b', [5, item('a')], undefined],
    ['a date that is text', '/a', ['5', item('a')], undefined],
    ['a removal of 180 days', '/a', [NOW - 180 * DAY, 0], NOW - 180 * DAY],
    ['a removal of 181 days', '/a', [NOW - 181 * DAY, 0], undefined],
    ['a removal under the longest key', 'k'.repeat(400), [NOW, 0], NOW],
    ['a removal under a longer key', 'k'.repeat(401), [NOW, 0], undefined],
  ])('a record with %s', (_name, key, entry, time) => {
    expect(docOf({ [key]: entry }).l.watchlist[key]?.[0]).toBe(time);
  });

  test('a list too long loses its oldest entry, and the continue-watching row shows ten', () => {
    const entries = (count: number, keyed: (n: number) => string) =>
      Object.fromEntries(Array.from({ length: count }, (_, n) => [keyed(n), [n, item(`${n}`, { id: n })]]));
    const doc = parse({ l: { watched: entries(3001, (n) => `/${n}`), cont: entries(25, String) } }, NOW);
    expect(view(doc).watched.at(-1)?.title).toBe('1');
    expect(view(doc).cont.map(({ id }) => id)).toEqual([24, 23, 22, 21, 20, 19, 18, 17, 16, 15]);
  });
});

test.each([
  ['the later entry', [NOW - 1, item('a')], [NOW, 0]],
  ['an item over a removal of the same time', [NOW, 0], [NOW, item('a')]],
  ['the greater text at the same time', [NOW, item('a', { episode: 10 })], [NOW, item('a', { episode: 9 })]],
])('a merge takes %s, from either side', (_name, loser, winner) => {
  const [a, b] = [docOf({ '/a': loser }), docOf({ '/a': winner })];
  expect(merge(a, b, NOW).l.watchlist['/a']).toEqual(winner);
  expect(merge(b, a, NOW).l.watchlist['/a']).toEqual(winner);
});

describe('recording the site', () => {
  test('at first sight its order stays, and whatever was dated elsewhere wins', () => {
    const { doc, changed } = record(docOf({ '/b': [NOW - DAY, 0] }), null, site('c', 'b', 'a'), NOW);
    expect(Object.values(doc.l.watchlist).map(([time]) => time)).toEqual([NOW - DAY, 3, 1]);
    expect([titles(view(doc).watchlist), changed]).toEqual(['ca', true]);
  });

  test.each([
    ['a lost list is kept', site('a', 'b', 'c'), 'abc', ['watchlist']],
    ['a short one was emptied', site('a', 'b'), '', []],
  ])('%s', (_name, base, left, kept) => {
    const result = record(record(empty(), null, base, NOW).doc, base, site(), NOW);
    expect([titles(view(result.doc).watchlist), result.kept]).toEqual([left, kept]);
  });

  test('only what changed is dated anew', () => {
    const base = site('a', 'b');
    const { doc } = record(empty(), null, base, NOW);
    expect(record(doc, base, base, NOW).changed).toBe(false);
    const further = fromSite({ watchlist: [item('a'), item('b', { episode: 2 })] });
    expect(record(doc, base, further, NOW).doc.l.watchlist).toMatchObject({ '/a': [2, {}], '/b': [NOW, {}] });
  });

  test('episodes are dated by when they were watched, and progress never goes back', () => {
    const cont = [item('a', { id: 1, timestamp: NOW - DAY }), item('b', { id: 2, timestamp: NOW + 1000 })];
    const before = parse({ p: { 1: { s1: 8, s2: 1 } } }, NOW);
    const { doc } = record(before, site(), fromSite({ cont, p: { 1: { s1: 3, s2: 2 } } }), NOW);
    expect(doc).toMatchObject({
      l: { cont: { 1: [NOW - DAY, {}], 2: [NOW, {}] } },
      p: { 1: { s1: 8, s2: 2 } },
    });
  });
});

test('the site agrees when it has more positions, but not with another order or an older position', () => {
  const at = (time: number) => ({ ...site('a', 'b'), q: fromSite({ q: { position_v: { time } } }).q });
  expect(same(site('a', 'b'), at(5))).toBe(true);
  expect(same(site('a', 'b'), site('b', 'a'))).toBe(false);
  expect(same(at(9), at(5))).toBe(false);
  expect(same(at(9), site('a', 'b'))).toBe(false);
});
