import { expect, test } from 'vitest';
import { easeMorph, nextShape, PROFILE_SIZE, shapeProfile } from './shapes';

const LEFT = 0;
const UP = 90;

test.each([
  { shape: 0, lobes: 7, up: 151.34, left: 148.04, smallest: 136.21 },
  { shape: 1, lobes: 9, up: 153.94, left: 151.6, smallest: 140.79 },
  { shape: 2, lobes: 12, up: 160, left: 160, smallest: 146.66 },
  { shape: 3, lobes: 4, up: 117.8, left: 117.8, smallest: 117.8 },
])('shape $shape has $lobes lobes around the middle of its box', ({ shape, lobes, up, left, smallest }) => {
  const radii = [...shapeProfile(shape)];
  const at = (index: number) => radii.at(index % PROFILE_SIZE) ?? 0;
  expect(radii.filter((radius, index) => radius > at(index - 1) && radius >= at(index + 1))).toHaveLength(
    lobes,
  );
  expect(Math.max(...radii)).toBeCloseTo(160, 3);
  expect([at(UP), at(LEFT), Math.min(...radii)]).toEqual(
    [up, left, smallest].map((radius) => expect.closeTo(radius, 1)),
  );

  const points = radii.map((radius, index) => radius * Math.sin(((index - 180) * Math.PI) / 180));
  expect(Math.max(...points) + Math.min(...points)).toBeCloseTo(0, 0);
});

test('a shape never follows itself or the one before it', () => {
  let [before, shown] = [0, 0];
  for (let change = 0; change < 50; change++) {
    const next = nextShape(shown);
    expect([before, shown]).not.toContain(next);
    [before, shown] = [shown, next];
  }
});

test('a morph starts and ends gently', () => {
  expect([0, 0.25, 0.5, 0.75, 1].map(easeMorph)).toEqual([0, 0.0625, 0.5, 0.9375, 1]);
});
