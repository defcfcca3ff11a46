import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { classifyError, runDownloadBatch } from './download-batch';

const failure = (message: string, status?: number) => Object.assign(new Error(message), { status });

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  vi.stubGlobal('navigator', { onLine: true });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Each song fails with its errors in turn and is saved after them. Tells the second of every attempt. */
async function run(errors: Record<string, Error[]>, signal = new AbortController().signal) {
  const tries: string[] = [];
  const save = async (song: string) => {
    tries.push(`${song}${Date.now() / 1000}`);
    const error = errors[song]?.shift();
    if (error) throw error;
  };
  const result = runDownloadBatch(Object.keys(errors), save, { signal, onProgress() {} });
  await vi.runAllTimersAsync();
  const { done, failed } = await result;
  return {
    tries: tries.join(' '),
    done: done.sort().join(''),
    failed: failed.map(({ item }) => item).join(''),
  };
}

test.each([
  ['', 429, 'rate'],
  ['HTTP Error 403', 500, 'rate'],
  ['Sign In to confirm your age', undefined, 'rate'],
  ['rate-limited', 400, 'rate'],
  ['video 14290 is gone', 500, 'retry'],
  ['Failed to fetch', undefined, 'retry'],
  ['', 408, 'retry'],
  ['', 404, 'fatal'],
])('"%s" with status %s counts as %s', (message, status, kind) => {
  expect(classifyError(failure(message, status))).toBe(kind);
});

test('refusals hold both workers ever longer, also the one in a shorter wait', async () => {
  const refused = failure('', 429);
  expect(await run({ a: [refused, refused], b: [failure('broken')], c: [] })).toEqual({
    tries: 'a0 b0 a15 a45 c45 b45',
    done: 'abc',
    failed: '',
  });
});

test('what keeps failing gets a slow last pass; what is turned down is not asked again in a pass', async () => {
  const always = (error: Error) => Array<Error>(9).fill(error);
  expect(await run({ a: always(failure('broken')), b: always(failure('', 400)), c: [] })).toEqual({
    tries: 'a0 b0 c0 a2 a6 a14 b34 a34 a36',
    done: 'c',
    failed: 'ba',
  });
});

test('without a network each song is tried once, and those that failed again when it is back', async () => {
  vi.stubGlobal('navigator', { onLine: false });
  const broken = failure('broken');
  expect(await run({ a: [broken], b: [broken], c: [] })).toEqual({
    tries: 'a0 b0 c0',
    done: 'c',
    failed: 'ab',
  });
  const back = { a: [broken], b: [broken], c: [] };
  setTimeout(() => vi.stubGlobal('navigator', { onLine: true }));
  expect(await run(back)).toMatchObject({ tries: 'a20 b20 c20 a40 b40', done: 'abc' });
});

test('a cancel ends the wait for the last pass at once', async () => {
  const stop = new AbortController();
  setTimeout(() => stop.abort(), 5000);
  expect(await run({ a: [failure('', 400)], b: [] }, stop.signal)).toMatchObject({
    tries: 'a0 b0',
    done: 'b',
  });
  expect(Date.now()).toBe(5000);
});
