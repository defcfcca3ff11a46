import { expect, test, vi } from 'vitest';
import type { Bytes } from '../../../library/sharing/bytes';
import { shakeHands } from './handshake';
import { randomBytes } from './keys';
import { wirePair } from './pretend';
import { MAX_FRAME } from './wire';

async function channels() {
  const [caller, answerer] = wirePair();
  const key = randomBytes(32);
  const [here, there] = await Promise.all([
    shakeHands(caller, 'caller', key, { id: 'here', name: 'Here' }),
    shakeHands(answerer, 'answerer', key, { id: 'there', name: 'There' }),
  ]);
  return [here.channel, there.channel] as const;
}

test('long messages arrive whole and in order, and can’t be read on the way', async () => {
  const [here, there] = await channels();
  const sent = vi.spyOn(here.wire.transport, 'send');
  const long = { type: 'long', text: 'secret é🎵'.repeat(50_000) };
  void here.send(long);
  void here.send({ type: 'short' });
  expect(await there.receive(1_000_000)).toEqual(long);
  expect(await there.receive()).toEqual({ type: 'short' });
  expect(sent.mock.calls.some(([frame]) => Buffer.from(frame).includes('secret'))).toBe(false);
});

test.each<[string, (first: Bytes, second: Bytes) => Bytes[], string[]]>([
  ['repeated', (first, second) => [first, first, second], ['first']],
  ['left out', (_, second) => [second], []],
  ['changed', (first, second) => [first, second.map((byte, at) => (at === 3 ? byte ^ 1 : byte))], ['first']],
  ['oversized', (first) => [new Uint8Array(MAX_FRAME + 1), first], []],
  ['empty', (first) => [new Uint8Array(), first], []],
])('a frame that is %s closes the connection', async (_, tamper, understood) => {
  const [here, there] = await channels();
  const frames: Bytes[] = [];
  here.wire.transport.send = (frame) => void frames.push(frame);
  await Promise.all([here.send({ type: 'first' }), here.send({ type: 'second' })]);
  for (const frame of tamper(...(frames as [Bytes, Bytes]))) there.wire.arrived(frame);

  for (const type of understood) expect(await there.receive()).toEqual({ type });
  await expect(there.receive()).rejects.toThrow('unproven');
  expect(here.wire.ended.aborted).toBe(true);
});

test('a frame sent back to its sender doesn’t open', async () => {
  const [here] = await channels();
  here.wire.transport.send = (frame) => here.wire.arrived(frame);
  await here.send({ type: 'echo' });
  await expect(here.receive()).rejects.toThrow('unproven');
});

test('a message over the reader’s limit closes the connection', async () => {
  const [here, there] = await channels();
  void here.send({ type: 'long', text: 'x'.repeat(200_000) });
  await expect(there.receive(150_000)).rejects.toThrow('over 150000 bytes');
  expect(here.wire.ended.aborted).toBe(true);
});
