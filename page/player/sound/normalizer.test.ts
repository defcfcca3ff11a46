import { expect, test } from 'vitest';
import { SILENCE_DB } from './graph/audio-engine';
import { correction, nextAverage } from './normalizer';

const steady = (level: number, readings: number) => Array.from({ length: readings }, () => level);

test.each([
  ['a quiet song is raised', [-25], 8],
  ['a loud one is lowered, by 9 dB at most', [-5], -9],
  ['one loud moment changes little', [...steady(-17, 50), -3], -0.7],
  ['a song that grows louder is followed', [-30, ...steady(-14, 200)], -3],
])('%s', (_, levels, gain) => {
  expect(correction(levels.reduce(nextAverage, SILENCE_DB))).toBeCloseTo(gain, 1);
});
