// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { vipAllows } from '../shell/rights';
import { addAppIconRow } from './app-icon';

vi.mock('../shell/rights');

test.each([
  [false, [['violet']]],
  [true, [['or'], ['violet']]],
])('with the right %s, the host is asked for %j', (hasRight, asked) => {
  vi.mocked(vipAllows).mockReturnValue(hasRight);
  const setAppIcon = vi.fn(async (id: string) => id);
  Object.assign(window, { hostAPI: { setAppIcon, getAppIcon: async () => 'violet' } });
  document.body.innerHTML = '<div data-group="colors"></div>';
  addAppIconRow();
  for (const id of ['or', 'violet']) document.querySelector<HTMLElement>(`[data-icon="${id}"]`)?.click();
  expect(setAppIcon.mock.calls).toEqual(asked);
});
