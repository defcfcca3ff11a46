import { expect, test } from 'vitest';
import { isCoverSized, isModestPicture } from './data-pictures';

const u16 = (...numbers: number[]) => numbers.flatMap((number) => [number >> 8, number & 255]);
const u24 = (number: number) => [number & 255, (number >> 8) & 255, number >> 16];
const text = (word: string) => [...word].map((letter) => letter.charCodeAt(0));
const zeros = (count: number) => Array<number>(count).fill(0);
const webp = (kind: string, ...head: number[]) => [
  ...text('RIFF'),
  ...zeros(4),
  ...text(`WEBP${kind}`),
  ...head,
];

const DRAWN = {
  png: (side: number) => [0x89, ...text('PNG'), ...zeros(12), ...u16(0, side, 0, side)],
  jpeg: (side: number) => [
    ...u16(0xffd8, 0xffe1, 40_000),
    ...zeros(39_998),
    ...u16(0xffc2, 17),
    8,
    ...u16(side, side),
  ],
  webp: (side: number) => webp('VP8X', ...zeros(8), ...u24(side - 1), ...u24(side - 1)),
  'lossy webp': (side: number) =>
    webp('VP8 ', ...zeros(10), ...u24(side).slice(0, 2), ...u24(side).slice(0, 2)),
  'lossless webp': (side: number) => {
    const sides = (side - 1) | ((side - 1) << 14);
    return webp('VP8L', ...zeros(5), ...u24(sides & 0xffffff), sides >>> 24);
  },
};

const address = (bytes: number[], kind = 'png') =>
  `data:image/${kind};base64,${btoa(bytes.map((byte) => String.fromCharCode(byte)).join(''))}`;

test.each(Object.entries(DRAWN))('a %s is measured before anybody decodes it', (_, draw) => {
  const sides = [600, 3000, 3001, 16_000].filter((side) => isModestPicture(address(draw(side))));
  expect(sides).toEqual([600, 3000]);
  // Node's small buffers lie side by side in a larger one.
  expect([600, 16_000].filter((side) => isCoverSized(Buffer.from(draw(side))))).toEqual([600]);
});

test.each([
  ['of another kind', address(text('GIF89a'))],
  ['that is drawn by instructions', address(text('<svg/>'), 'svg+xml')],
  ['that ends early', address(DRAWN.png(600).slice(0, 20))],
  ['without sense', 'data:image/png;base64,*'],
  ['that is too long', address([...DRAWN.png(600), ...zeros(230_000)])],
  ['somewhere else', 'https://covers.example/a.png'],
])('a picture %s doesn’t count', (_, one) => {
  expect(isModestPicture(one)).toBe(false);
});
