import { expect, test } from 'vitest';
import { accessory } from './season';

test.each([
  ['12-24T12:00', 'christmas'],
  ['12-30T23:30', 'fireworks'],
  ['12-31T23:30', 'fireworks'],
  ['01-01T23:30', 'christmas'],
  ['01-06T12:00', 'christmas'],
  ['01-07T12:00', undefined],
  ['02-14T12:00', 'heart'],
  ['02-29T12:00', undefined],
  ['04-25T12:00', 'easter'],
  ['06-20T22:30', 'summer'],
  ['08-31T22:30', undefined],
  ['11-02T12:00', 'halloween'],
  ['11-30T12:00', undefined],
])('at %s UTC Paris has %s', (time, expected) => {
  expect(accessory(new Date(`2028-${time}Z`))).toBe(expected);
});
