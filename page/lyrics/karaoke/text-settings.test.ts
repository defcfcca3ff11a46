import { expect, test, vi } from 'vitest';
import { animationOf, fontStackOf, getTvk, TVK_DEFAULTS } from './text-settings';

function read(stored: string | null) {
  vi.stubGlobal('localStorage', { getItem: () => stored });
  return getTvk();
}

test.each([
  [null, {}],
  ['{"size":', {}],
  ['[1]', {}],
  ['{"size":0,"weight":0,"speed":0,"gap":0}', { gap: 0 }],
  ['{"size":"big","gap":null,"font":7,"anim":"","align":"justify"}', {}],
  ['{"size":300,"gap":-4,"align":"right"}', { size: 300, gap: -4, align: 'right' }],
])('stored %s', (stored, differences) => {
  expect(read(stored)).toEqual({ ...TVK_DEFAULTS, ...differences });
});

test('an unknown animation is kept, and shown as the usual one', () => {
  const settings = read('{"anim":"spin"}');
  expect([settings.anim, animationOf(settings)]).toEqual(['spin', 'slide']);
});

test.each([
  ['serif', "Georgia, 'Times New Roman', serif"],
  ['Papyrus, fantasy', 'Papyrus, fantasy'],
  ['constructor', 'constructor'],
])('the font %s', (font, stack) => {
  expect(fontStackOf({ ...TVK_DEFAULTS, font })).toBe(stack);
});
