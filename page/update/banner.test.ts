// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { drawUpdateBanner } from './banner';
import { changeUpdateStatus, followUpdates } from './status';

const updates = { isPhone: false, search: vi.fn(), restart: vi.fn(), getApplication: vi.fn() };
const cards = () => [...document.querySelectorAll('.update-card')];
const press = (label: string) =>
  [...document.querySelectorAll('button')].findLast(({ textContent }) => textContent === label)?.click();

test('"later" puts one version off for three days', () => {
  vi.useFakeTimers();
  followUpdates(() => drawUpdateBanner(updates));
  changeUpdateStatus({ ready: '2.3.0' });
  const [card] = cards();
  changeUpdateStatus({ checking: true });
  expect(cards()).toEqual([card]);

  press('Plus tard');
  vi.advanceTimersByTime(400);
  changeUpdateStatus({ checking: false });
  expect(cards()).toEqual([]);
  changeUpdateStatus({ ready: '2.3.1' });
  expect(cards()).toHaveLength(1);

  changeUpdateStatus({ ready: '2.3.0' });
  vi.advanceTimersByTime(3 * 24 * 3_600_000);
  changeUpdateStatus({});
  expect(cards()).toHaveLength(1);
  press('Redémarrer');
  expect(updates.restart).toHaveBeenCalledOnce();
});
