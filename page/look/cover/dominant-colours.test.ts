import { expect, test } from 'vitest';
import { mostFrequent } from './dominant-colours';

const [RED, NEARLY_RED, BLUE] = [
  [250, 10, 10],
  [244, 0, 15],
  [20, 70, 200],
];
const [BLACK, WHITE] = [
  [9, 9, 9],
  [240, 240, 240],
];

test.each([
  ['near colours count as one', [BLUE, RED, NEARLY_RED], ['rgb(256,0,0)', 'rgb(32,64,192)']],
  ['the first met wins a tie', [BLUE, RED], ['rgb(32,64,192)', 'rgb(256,0,0)']],
  ['one colour is both', [BLACK, BLACK, BLUE], ['rgb(32,64,192)', 'rgb(32,64,192)']],
  ['black and white are no colours', [BLACK, WHITE], ['rgb(80, 100, 140)', 'rgb(140, 80, 100)']],
])('%s', (_, pixels, colours) => {
  expect(mostFrequent(Uint8ClampedArray.from(pixels.flatMap((pixel) => [...pixel, 255])))).toEqual(colours);
});
