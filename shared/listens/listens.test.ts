import { expect, test } from 'vitest';
import { syncedKey } from '../songs/track-key';
import { figuresOf, mostPlayed } from './figures';
import { foldOldDays, shorten } from './fold';
import { cleanListenDb, cleanListenSong, dayKey, emptyDay, emptyListenDb, type ListenDb } from './listen-db';

const TODAY = new Date(2026, 3, 1, 12);
const ago = (days: number) => dayKey(new Date(2026, 3, 1 - days));

type Row = [daysAgo: number, title: string, plays: number, seconds: number, artist?: string];

function heard(...rows: Row[]): ListenDb {
  const db = emptyListenDb();
  for (const [days, title, plays, seconds, artist = 'Nova'] of rows) {
    const day = db.days[ago(days)] ?? emptyDay();
    day.k[`youtube:${title}`] = [plays, seconds];
    day.h[9] = (day.h[9] ?? 0) + plays;
    db.days[ago(days)] = day;
    db.tracks[`youtube:${title}`] = cleanListenSong({ t: title, a: artist });
  }
  return db;
}

test.each([
  [{ id: 'a', url: 'u', platform: 'soundcloud' }, 'soundcloud:a'],
  [{ id: '', url: 'https://a.test/b' }, 'youtube:https://a.test/b'],
  [{ title: ' Low Water', artist: 'NOVA ' }, 'youtube:low water|nova'],
  [null, ''],
])('the key of %j', (song, key) => expect(syncedKey(song)).toBe(key));

test('a database from elsewhere loses what is malformed, and the addresses of a computer', () => {
  expect(cleanListenDb({ v: 2, days: {} })).toBeNull();
  const db = cleanListenDb(
    JSON.parse(`{
      "v": 1,
      "tracks": { "local:a": { "t": 7, "th": "http://127.0.0.1:1/c?token=s", "u": "file:///a" }, "youtube:b": 3 },
      "days": { "2026-04-01": { "k": { "local:a": [2, "x"], "youtube:b": {}, "__proto__": [1, 1] }, "h": 4 }, "x": {} },
      "old": []
    }`),
  );
  expect(db).toEqual({
    v: 1,
    tracks: { 'local:a': { t: '', a: '', th: '', id: '', p: 'youtube', u: '', d: 0 } },
    days: { '2026-04-01': { k: { 'local:a': [2, 0] }, h: emptyDay().h } },
  });
});

test('folding keeps the totals of all time, and drops songs that nothing names', () => {
  const db = heard([399, 'Kept', 1, 60], [402, 'Played', 2, 300], [403, 'Peek', 0, 20], [404, 'Look', 0, 21]);
  const { plays, minutes, hours, days } = figuresOf([db], 'all', TODAY);
  expect(foldOldDays(db, 400, TODAY.getTime())).toBe(true);
  expect(db.old).toMatchObject({ k: { 'youtube:Played': [2, 300] }, days: 2, secs: 41 });
  expect(Object.keys(db.tracks)).toEqual(['youtube:Kept', 'youtube:Played']);
  expect(figuresOf([db], 'all', TODAY)).toMatchObject({ plays, minutes, hours, days });
  expect(foldOldDays(db, 400, TODAY.getTime())).toBe(false);
});

test('a full storage keeps the totals, and the best songs of the years, however much was heard since', () => {
  const many = (from: number, count: number, name: string) =>
    Array.from({ length: count }, (_, index): Row => [from + (index % 80), `${name} ${index}`, 1, 60]);
  const db = heard(...many(1, 8000, 'New'), ...many(500, 2000, 'Rare'), [700, 'Best', 9, 600]);
  const { plays, minutes } = figuresOf([db], 'all', TODAY);
  expect(shorten(db, TODAY.getTime())).toBe(true);
  expect(figuresOf([db], 'all', TODAY)).toMatchObject({
    plays,
    minutes,
    songs: { 0: { title: 'Best', plays: 9 } },
  });
  expect(Object.keys(db.tracks)).toHaveLength(8000 + 100);
});

test.each([
  ['week', 1],
  ['month', 3],
  ['year', 5],
  ['all', 6],
] as const)('the period "%s" holds %i of the days', (period, plays) => {
  const db = heard(...[6, 7, 29, 30, 90, 91].map((days): Row => [days, 'A', 1, 60]));
  expect(figuresOf([db], period, TODAY).plays).toBe(plays);
});

test('songs rank by plays, then seconds, under the names that people use', () => {
  const db = heard(
    [0, 'A', 5, 10],
    [0, 'Nova - B (Official Video)', 5, 20],
    [0, 'C', 5, 10],
    [0, 'Skipped', 0, 50],
  );
  const { songs, minutes } = figuresOf([db], 'week', TODAY);
  expect([songs.map(({ title }) => title), minutes]).toEqual([['B', 'A', 'C'], 2]);
  expect(mostPlayed([db], 'week', TODAY, 2)).toEqual(songs.slice(0, 2));
});

test.each([
  [['Nova, Kite', 'Nova & Kite', 'Nova x Kite', 'Nova feat. Kite', 'nova ft Kite', 'Nova X'], ['Nova']],
  [['Nova', 'Nova featuring Kite'], ['Nova']],
  [
    ['Feather', 'FTISLAND', 'X Ambassadors', 'Daft Xylo', ''],
    ['Feather', 'FTISLAND', 'X Ambassadors', 'Daft Xylo'],
  ],
])('the lead artists of %j', (credits, names) => {
  const db = heard(...credits.map((artist, index): Row => [0, `S${index}`, 1, 60, artist]));
  expect(figuresOf([db], 'week', TODAY).artists.map(({ name }) => name)).toEqual(names);
});

test('a streak runs over the end of a month and a change of the clocks', () => {
  const db = heard(...[0, 1, 2, 3, 4, 6, 7].map((days): Row => [days, 'A', 1, 60]), [5, 'A', 0, 20]);
  expect(figuresOf([db], 'month', TODAY)).toMatchObject({ days: 7, streak: 5 });
});

test('devices add up, but what two of them have from one backup counts once', () => {
  const old = (days: number) => ({
    ...emptyDay(),
    k: { 'youtube:A': [days, 0] as [number, number] },
    days,
    secs: 0,
  });
  const here = { ...heard([1, 'A', 3, 600], [0, 'A', 1, 60]), old: old(40) };
  const restored = { ...heard([1, 'A', 3, 600], [0, 'A', 2, 120]), old: old(40) };
  const other = { ...heard([0, 'Nameless', 4, 0]), tracks: {}, old: old(25) };
  const figures = figuresOf([here, restored, other], 'all', TODAY);
  expect(figures).toMatchObject({ plays: 75, minutes: 13, days: 42, songs: [{ title: 'A', plays: 71 }] });
});
