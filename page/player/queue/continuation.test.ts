// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { emit, on } from '../../shell/events';
import { state } from '../../shell/state';
import { type FakeServer, fakePlayer, queueIds, song } from '../for-tests/fake-player';
import { continueQueue, setUpContinuation } from './continuation';
import { beginList, beginRun, goTo } from './queue';

let batches: number;
let server: FakeServer;

beforeEach(() => {
  ({ server } = fakePlayer());
  batches = 0;
  server.answers['/api/radio'] = () => {
    batches++;
    const tracks = Array.from({ length: 10 }, (_, i) => song(`r${batches}-${i}`));
    // The same song under another id, one already there, and one without a name.
    const unwanted = [
      song('other', { title: 'C ', artist: 'Band - Topic' }),
      song('a'),
      song('x', { title: '' }),
    ];
    return { success: true, tracks: [...unwanted, ...tracks] };
  };
});

function play(ids: string, index: number): void {
  beginList(
    ids.split(' ').map((id) => song(id)),
    index,
    'list',
  );
  state.currentTrack = state.queue[index] ?? null;
}

test('a queue goes on from its second to last song', async () => {
  play('a b c d', 1);
  await continueQueue();
  expect(batches).toBe(0);
  play('a b c', 1);
  await Promise.all([continueQueue(), continueQueue()]);
  expect(batches).toBe(1);
  expect(queueIds()).toMatch(/^a \[b\] c r1-0 .* r1-9$/);
  expect(JSON.parse(JSON.stringify(state.queue[3]))).not.toHaveProperty('_auto');

  goTo(7);
  await continueQueue();
  expect(batches).toBe(1);
  goTo(8);
  await continueQueue();
  expect(state.queue).toHaveLength(23);
});

test('a network that fails for a moment is asked again, an answer without new songs is the last', async () => {
  const { '/api/radio': radio } = server.answers;
  play('a b c', 1);
  server.answers['/api/radio'] = () => ({ success: false, error: 'Nobody answered' });
  await continueQueue();
  expect(queueIds()).toBe('a [b] c');
  server.answers['/api/radio'] = radio as () => unknown;
  goTo(2);
  await continueQueue();
  expect(state.queue).toHaveLength(13);

  server.answers['/api/radio'] = () => ({ success: true, tracks: [] });
  goTo(12);
  await continueQueue();
  server.answers['/api/radio'] = radio as () => unknown;
  await continueQueue();
  expect(state.queue).toHaveLength(13);
});

test('not while it repeats, not for My Wave, and not for a queue that is gone', async () => {
  play('a b', 1);
  Object.assign(state, { repeatMode: 'all' });
  await continueQueue();
  Object.assign(state, { repeatMode: 'off' });
  beginRun('wave', async () => false);
  await continueQueue();
  expect(batches).toBe(0);

  beginRun('list');
  const asked = continueQueue();
  play('c d e f g h i', 0);
  await asked;
  expect(queueIds()).toBe('[c] d e f g h i');
});

test('a last song that was repeated gets its successors as soon as the repeat ends', async () => {
  setUpContinuation();
  play('a b', 1);
  Object.assign(state, { repeatMode: 'one' });
  await new Promise<void>((resolve) => void on('plovik:queue', resolve));
  expect(batches).toBe(0);
  Object.assign(state, { repeatMode: 'off' });
  emit('plovik:modes');
  await expect.poll(queueIds).toMatch(/^a \[b\] .* r1-9$/);
});
