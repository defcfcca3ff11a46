// @vitest-environment happy-dom

import { beforeEach, expect, test } from 'vitest';
import type { QueuedTrack } from '../../shell/records';
import { state } from '../../shell/state';
import { taste } from '../taste';
import { beginList, goTo } from './queue';
import { beginRound, leftOfRound, pickShuffleIndex, planShuffleNext, wantNext } from './shuffle';

const blocked = new Set<unknown>();
taste.isBlocked = (track) => blocked.has(track);

function queueOf(...ids: string[]): readonly QueuedTrack[] {
  beginList(
    ids.map((id) => ({ id, title: id }) as QueuedTrack),
    0,
    'list',
  );
  return state.queue;
}

/** Presses Next and tells what plays. */
function next(): string | undefined {
  goTo(pickShuffleIndex());
  return state.queue[state.queueIndex]?.id;
}

beforeEach(() => {
  blocked.clear();
});

test('plays every song once before any a second time, and none twice in a row', () => {
  queueOf('a', 'b', 'c', 'd', 'e');
  for (let round = 0; round < 20; round++) {
    const heard = [state.queue[state.queueIndex]?.id];
    while (heard.length < 5) heard.push(next());
    expect(new Set(heard).size).toBe(5);
    expect(leftOfRound()).toEqual([]);
    const last = heard.at(-1);
    expect(next()).not.toBe(last);
    beginRound();
  }
});

test('two entries of one song are both played', () => {
  queueOf('a', 'b', 'b');
  expect([next(), next()]).toEqual(['b', 'b']);
});

test('what was made ready is what plays, unless something was asked for', () => {
  const queue = queueOf('a', 'b', 'c', 'd', 'e', 'f');
  const planned = planShuffleNext();
  expect(planShuffleNext()).toBe(planned);
  expect(next()).toBe(planned?.id);

  const wanted = queue.find((entry) => entry !== planned && entry.id !== 'a');
  if (wanted) wantNext(wanted);
  expect(planShuffleNext()).toBe(wanted);
  expect(leftOfRound()).toContain(wanted);
  expect(next()).toBe(wanted?.id);
  expect(planShuffleNext()).not.toBe(wanted);

  while (leftOfRound().length) next();
  expect(planShuffleNext()?.id, 'of a new round').toBe(next());
});

test('leaves blocked songs out while there are others', () => {
  const [, b, c] = queueOf('a', 'b', 'c');
  blocked.add(b);
  expect([next(), next(), next()]).toEqual(['c', 'a', 'c']);
  blocked.add(c);
  goTo(0);
  expect(next()).not.toBe('a');
});

test('a song that was asked for and then blocked is left out too', () => {
  const [, b] = queueOf('a', 'b', 'c') as [QueuedTrack, QueuedTrack];
  wantNext(b);
  blocked.add(b);
  expect([planShuffleNext()?.id, next()]).toEqual(['c', 'c']);
  expect(leftOfRound()).toEqual([]);
});

test('where all songs are blocked, each still plays once before any a second time', () => {
  for (let round = 0; round < 20; round++) {
    for (const entry of queueOf('a', 'b', 'c', 'd')) blocked.add(entry);
    expect([next(), next(), next()].sort()).toEqual(['b', 'c', 'd']);
  }
});

test('a queue of one starts that song again', () => {
  queueOf('a');
  expect(planShuffleNext()).toBe(null);
  expect(next()).toBe('a');
});
