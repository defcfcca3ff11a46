// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type FakeAudio, type FakeServer, fakePlayer, song, streamOf } from '../for-tests/fake-player';
import { playTrack } from '../start';
import { dropPreparedStream, prepareStream } from './prepared-stream';

let audio: FakeAudio;
let server: FakeServer;

beforeEach(() => {
  vi.useFakeTimers();
  ({ audio, server } = fakePlayer());
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
const [one, other] = [song('one'), song('other')];

test.each([
  ['the pressed song sounds without waiting for the server', one, 0, ['https://media.example/one']],
  ['another song than the pressed one is looked up', other, 0, []],
  ['a press long ago counts no more', one, 6000, []],
])('%s', async (_, played, later, heard) => {
  prepareStream(one);
  await settle(later);
  server.answers['/api/stream-info'] = () => new Promise(() => {});
  void playTrack(played);
  await settle();
  expect(audio.heard).toEqual(heard);
});

test('a press that became a drag leaves nothing behind', async () => {
  prepareStream(one);
  await settle();
  dropPreparedStream();
  server.answers['/api/stream-info'] = () => new Promise(() => {});
  void playTrack(one);
  await settle();
  expect(audio.heard).toEqual([]);
});

test('a lookup that the click overtakes doesn’t reach the next song', async () => {
  let give = (_: unknown) => {};
  server.answers['/api/stream-info'] = () => new Promise((resolve) => (give = resolve));
  prepareStream(one);
  const late = give;
  server.answers['/api/stream-info'] = (query) => streamOf(query.get('id') ?? '');
  void playTrack(other);
  await settle();
  late(streamOf('one'));
  await settle();
  void playTrack(one);
  expect(audio.heard).toEqual(['https://media.example/other']);
});
