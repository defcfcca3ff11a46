import { defineConfig } from 'vitest/config';

/** Tests of the running application and its server: they need the pretend internet around them. */
export default defineConfig({
  test: {
    include: ['tests/**/*.test.ts'],
    setupFiles: ['tests/app/evidence.ts'],
    // Files of one world would hear of each other's trouble; `npm test` gives each a world of its own.
    fileParallelism: false,
    // Some open the application many times, and on a busy machine all of it takes several times as long.
    testTimeout: 400_000,
    hookTimeout: 400_000,
    expect: { poll: { timeout: 30_000 } },
  },
});
