import { expect, onTestFinished, test, vi } from 'vitest';
import { shell } from './system';

test.runIf(process.platform === 'linux')(
  'an address that nothing opens is told without its token',
  async () => {
    vi.stubEnv('PATH', '/nowhere');
    const told = new Promise((resolve) => vi.spyOn(console, 'log').mockImplementation(resolve));
    onTestFinished(() => void vi.unstubAllEnvs().restoreAllMocks());
    await shell.openExternal('https://www.last.fm/api/auth/?token=secret');
    expect(await told).toBe("[desktop] opening https://www.last.fm/api/auth/ isn't available here");
  },
);
