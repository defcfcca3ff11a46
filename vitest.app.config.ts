import { defineConfig } from 'vitest/config';

/** Tests of the running application and its server: they need the pretend internet around them. */
export default defineConfig({
  test: {
    include: ['tests/**/*.test.ts'],
    fileParallelism: false,
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
});
