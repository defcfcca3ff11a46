import { beforeEach, expect, test } from 'vitest';
import { createTaskQueue, type Priority, RunError, type RunOptions, type TaskQueue } from './ytdlp-queue';

let queue: TaskQueue;
let clock: number;
/** The jobs that run, by name, with the priority each started at. */
let running: Map<
  string,
  { priority: Priority; finish: () => Promise<void>; fail: (e: Error) => Promise<void> }
>;
let started: string[];

beforeEach(() => {
  clock = 0;
  running = new Map();
  started = [];
  queue = createTaskQueue({ now: () => clock });
});

/** Asks for a run that lasts until the test ends it; gives what the caller got in the end. */
function ask(name: string, priority: Priority, options: RunOptions = {}): Promise<string> {
  const outcome = queue.run(
    ({ priority }) =>
      new Promise<string>((resolve, reject) => {
        started.push(name);
        const end = (settle: () => void) => {
          running.delete(name);
          settle();
          return new Promise<void>((done) => setImmediate(done));
        };
        running.set(name, {
          priority,
          finish: () => end(() => resolve(name)),
          fail: (error) => end(() => reject(error)),
        });
      }),
    { priority, ...options },
  );
  return outcome.catch((error) => `${error.code ?? 'failed'}: ${error.message}`);
}

const finish = (name: string) => running.get(name)?.finish();
const fail = (name: string, error: Error = new Error('no')) => running.get(name)?.fail(error);

test('the listener’s song starts beside everything else, and nothing starts beside it', async () => {
  void ask('search', 'normal');
  void ask('download', 'normal');
  void ask('song', 'play');
  void ask('next song', 'play');
  void ask('copy', 'background');
  expect(started).toEqual(['search', 'download', 'song']);
  await finish('search');
  expect(started).toHaveLength(3);
  await finish('song');
  expect(started.at(-1)).toBe('next song');
  await finish('download');
  expect(started).toHaveLength(4);
  await finish('next song');
  expect(started.at(-1)).toBe('copy');
  expect(queue.stats()).toEqual({
    running: { total: 1, play: 0, background: 1 },
    pending: 0,
    cached: 0,
    failing: 0,
  });
});

test('background work keeps to one place and goes behind what was asked later but matters more', async () => {
  void ask('copy 1', 'background');
  void ask('copy 2', 'background');
  void ask('search 1', 'normal');
  void ask('search 2', 'normal');
  expect(started).toEqual(['copy 1', 'search 1']);
  await finish('copy 1');
  expect(started.at(-1)).toBe('search 2');
  await finish('search 1');
  expect(started.at(-1)).toBe('copy 2');
});

test('a waiting job takes the priority of whoever joins it, and both get its result', async () => {
  void ask('copy', 'background');
  const early = ask('lookup', 'background', { key: 'k' });
  const late = ask('second lookup', 'play', { key: 'k' });
  expect(running.get('lookup')?.priority).toBe('play');
  expect(queue.stats().running.play).toBe(1);
  await finish('lookup');
  expect([await early, await late]).toEqual(['lookup', 'lookup']);
});

test('a listener who joined a run that failed gets one of their own, others get the failure', async () => {
  const owner = ask('prefetch', 'background', { key: 'k' });
  const other = ask('other', 'normal', { key: 'k' });
  const listener = ask('own run', 'play', { key: 'k' });
  await fail('prefetch');
  expect([await owner, await other]).toEqual(['failed: no', 'failed: no']);
  await finish('own run');
  expect(await listener).toBe('own run');
  expect(started).toEqual(['prefetch', 'own run']);
});

test('background work that failed waits longer each time; a success or a stop leaves nothing behind', async () => {
  const attempt = async (error?: Error) => {
    const outcome = ask('copy', 'background', { key: 'k' });
    await (error ? fail('copy', error) : finish('copy'));
    return outcome;
  };
  const waits: number[] = [];
  for (let failures = 0; failures < 7; failures++) {
    await attempt(new Error('no'));
    const from = clock;
    while (queue.backingOff('k')) clock += 60_000;
    waits.push((clock - from) / 60_000);
  }
  expect(waits).toEqual([1, 2, 4, 8, 16, 30, 30]);

  await attempt(new Error('no'));
  expect(await attempt()).toBe('BACKOFF: yt-dlp: backing off after a failure');
  const wanted = ask('wanted', 'normal', { key: 'k' });
  await finish('wanted');
  expect(await wanted).toBe('wanted');
  expect(queue.backingOff('k')).toBe(false);

  await attempt(new RunError('stopped', 'CANCELLED'));
  expect(queue.stats().failing).toBe(0);
});

test('a remembered result answers until it expires or is forgotten', async () => {
  const again = () => ask('again', 'normal', { key: 'k' });
  void ask('first', 'normal', { key: 'k', cacheMs: 1000 });
  await finish('first');
  clock = 999;
  expect(await again()).toBe('first');
  clock = 1000;
  void again();
  expect(started).toEqual(['first', 'again']);
});

test('promote tells whether the job runs now', async () => {
  void ask('one', 'normal');
  void ask('two', 'normal');
  void ask('waiting', 'background', { key: 'k' });
  expect(queue.promote('unknown', 'play')).toBe(false);
  expect(queue.promote('k', 'normal')).toBe(false);
  expect(queue.promote('k', 'play')).toBe(true);
  expect(running.get('waiting')?.priority).toBe('play');
});

test('a task that fails before it returns fails its caller and frees its place', async () => {
  const broken = () => {
    throw new Error('broken');
  };
  await expect(queue.run(broken)).rejects.toThrow('broken');
  expect(queue.stats().running.total).toBe(0);
});
