// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { state } from '../../shell/state';
import { fakePlayer, queueIds, song } from '../for-tests/fake-player';
import { continueQueue, extendSongRadio } from './continuation';
import { beginList, beginRun, goTo } from './queue';

let batches: number;

beforeEach(() => {
  const { server } = fakePlayer();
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
  await extendSongRadio();
  expect(batches).toBe(1);
  goTo(8);
  await extendSongRadio();
  expect(state.queue).toHaveLength(23);
});

test('not while it repeats, not for My Wave, and not for a queue that is gone', async () => {
  play('a b', 1);
  state.repeatMode = 'all';
  await continueQueue();
  state.repeatMode = 'off';
  beginRun('wave');
  await continueQueue();
  expect(batches).toBe(0);

  beginRun('list');
  const asked = continueQueue();
  play('c d e f g h i', 0);
  await asked;
  expect(queueIds()).toBe('[c] d e f g h i');
});
