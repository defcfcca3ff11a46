// @vitest-environment happy-dom

import { expect, test, vi } from 'vitest';
import { leaveMiniWindow, toggleMiniWindow } from './compact';

test.each([['at once'], ['before the new size is known']])(
  'asked again %s, a window that leaves the mini player gets its former size all the same',
  async (when) => {
    const host = { isMini: false, maximizeWindow: vi.fn() };
    vi.stubGlobal('hostAPI', { ...host, toggleMiniWindow: async () => (host.isMini = !host.isMini) });
    await toggleMiniWindow();
    document.body.classList.add('mini');

    leaveMiniWindow();
    if (when !== 'at once') await new Promise((answered) => setTimeout(answered));
    leaveMiniWindow();
    expect(host.isMini).toBe(false);
    expect(host.maximizeWindow).not.toHaveBeenCalled();
  },
);
