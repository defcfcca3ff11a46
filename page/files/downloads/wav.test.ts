import { expect, test } from 'vitest';
import { audioBufferToWav, turnDownToFull } from './wav';

test('samples are clamped, cut towards zero and interleaved behind the header', async () => {
  const channels = [Float32Array.of(1, 2, 0.5), Float32Array.of(-1, -0.00005, Number.NaN)];
  const wav = audioBufferToWav({
    numberOfChannels: 2,
    sampleRate: 8000,
    length: 3,
    getChannelData: (channel) => channels[channel] ?? Float32Array.of(),
  });
  const bytes = await wav.arrayBuffer();
  expect(new TextDecoder().decode(bytes)).toMatch(/^RIFF.{4}WAVEfmt .{20}data/s);
  expect([...new Uint16Array(bytes, 16, 10)]).toEqual([16, 0, 1, 2, 8000, 0, 32000, 0, 4, 16]);
  expect([4, 40].map((at) => new DataView(bytes).getUint32(at, true))).toEqual([48, 12]);
  expect([...new Int16Array(bytes, 44)]).toEqual([32767, -32768, 32767, -1, 16383, 0]);
});

test.each([
  ['a sound that is too loud is turned down as a whole', [2, -0.5], [-4, 1], [0.5, -0.125], [-1, 0.25]],
  ['any other stays as it is', [0.5, -0.25], [-1, 0], [0.5, -0.25], [-1, 0]],
])('%s', (_, left, right, ...expected) => {
  const channels = [Float32Array.from(left), Float32Array.from(right)];
  turnDownToFull({ numberOfChannels: 2, getChannelData: (at) => channels[at] ?? Float32Array.of() });
  expect(channels.map((levels) => [...levels])).toEqual(expected);
});
