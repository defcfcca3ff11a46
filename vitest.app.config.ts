import { defineConfig } from 'vitest/config';

/** Tests of the running application and its server: they need the pretend internet around them. */
export default defineConfig({
  test: {
    include: ['tests/**/*.test.ts'],
    fileParallelism: false,
    // A browser, a network and a server at work: there one hiccup is no verdict.
    retry: process.env.CI ? 1 : 0,
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
});
