// @vitest-environment happy-dom

import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AnimeWriteBack } from '../../../shared/anime/types';
import { on } from '../../shell/events';
import { accountCall, signedInAccount } from '../account/client';
import { SnapshotPieces } from './pieces';
import { AnimeSave } from './save';

vi.mock('../account/client');

const call = vi.mocked(accountCall);
const item = (name: string) => ({ url: `/${name}`, title: name });
const coded = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64');
const signIn = (user: string) =>
  vi.mocked(signedInAccount).mockReturnValue(user ? { user, url: '', last: 0 } : null);
const sent = () => call.mock.calls.map(([, body]) => JSON.parse(JSON.stringify(body)));
const show = (save: AnimeSave, ...names: string[]) =>
  save.part({ id: 'a', n: 1, i: 0, h: `hash-${names}`, d: coded({ watchlist: names.map(item) }) });

let writeBacks: (AnimeWriteBack | null)[] = [];
on('selvo:anime-write-back', (writeBack) => writeBacks.push(writeBack));

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  localStorage.clear();
  writeBacks = [];
  call.mockReset().mockResolvedValue({ rev: 1 });
  signIn('ada');
});
afterEach(() => void vi.useRealTimers());

test('pieces are joined in their order; doubles, bad ones and an unfinished snapshot are dropped', () => {
  const pieces = new SnapshotPieces();
  const text = coded({ title: 'L’Île 島' });
  const piece = (i: number, more = {}) =>
    pieces.add({ id: 'b', h: 'h', n: 3, i, d: text.slice(i * 12, i * 12 + 12), ...more });
  const early = [
    piece(1, { id: 'a', d: 'AAAA' }),
    piece(2),
    piece(2, { d: 'AAAA' }),
    piece(3),
    piece(1, { n: 4 }),
  ];
  expect([...early, piece(1, { id: 'c', n: 4001 }), piece(0)].filter(Boolean)).toEqual([]);
  expect(piece(1)).toEqual({ hash: 'h', value: { title: 'L’Île 島' } });
  expect(piece(0, { n: 1, d: '%%%' })).toBeNull();
});

test('nothing is exchanged before the site was opened, nor signed out', async () => {
  const save = new AnimeSave();
  await save.sync();
  signIn('');
  show(save, 'a');
  await vi.runAllTimersAsync();
  expect([sent(), writeBacks]).toEqual([[], [null]]);
});

test("a new device gets the account's list at once, in one write-back over what the site held", async () => {
  call.mockResolvedValue({ rev: 7, state: { l: { watchlist: { '/a': [5, item('a')] } } } });
  const save = new AnimeSave();
  show(save);
  await vi.advanceTimersByTimeAsync(1500);
  show(save);
  expect(writeBacks).toMatchObject([
    null,
    { from: 'hash-', data: { watchlist: [item('a')] } },
    { id: writeBacks[1]?.id },
  ]);
  show(save, 'a');
  expect(writeBacks.at(-1)).toBeNull();
});

test('the whole record goes out after a change, and to another account; else only the revision', async () => {
  const save = new AnimeSave();
  show(save, 'a');
  await vi.runAllTimersAsync();
  await save.sync();
  signIn('bob');
  await save.sync();
  const whole = { state: expect.objectContaining({ l: expect.anything() }) };
  expect(sent()).toEqual([whole, { state: {}, rev: 1 }, whole]);
});

test.each([
  ['failed', () => Promise.reject(new Error('offline'))],
  ['was still on its way', () => new Promise<never>(() => {})],
])('a change whose exchange %s is sent at the next start', async (_name, answer) => {
  const save = new AnimeSave();
  show(save, 'a');
  await vi.runAllTimersAsync();
  call.mockImplementationOnce(answer);
  show(save, 'b', 'a');
  await vi.runAllTimersAsync();
  show(save, 'b', 'a');
  await new AnimeSave().sync();
  expect(sent()[2]).toMatchObject({ rev: 1, state: { l: { watchlist: { '/b': expect.anything() } } } });
});

test('a change made during an exchange outlives its answer, and follows a second later', async () => {
  const save = new AnimeSave();
  show(save, 'a');
  call.mockImplementationOnce(
    () => new Promise((resolve) => setTimeout(resolve, 5000, { rev: 1, state: {} })),
  );
  await vi.advanceTimersByTimeAsync(1500);
  show(save, 'b', 'a');
  await vi.advanceTimersByTimeAsync(5999);
  expect(sent()).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(Object.keys(sent()[1].state.l.watchlist)).toEqual(['/a', '/b']);
});
