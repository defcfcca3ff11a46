import { defineConfig } from 'vitest/config';

/** Their stand-in programs are shell scripts, which Windows can't run. */
const needShell = ['**/cache-download.test.ts', '**/stream-lookup.test.ts', '**/ytdlp.test.ts'];

export default defineConfig({
  test: {
    // A busy machine is no fault of the code.
    testTimeout: 30_000,
    include: ['**/*.test.ts'],
    setupFiles: ['tests/page-timers.ts'],
    exclude: [
      'node_modules/**',
      'build/**',
      '.cache/**',
      'tests/**',
      ...(process.platform === 'win32' ? needShell : []),
    ],
  },
});
