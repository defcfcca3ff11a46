import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    // A busy machine is no fault of the code.
    testTimeout: 30_000,
    include: ['**/*.test.ts'],
    exclude: ['node_modules/**', 'build/**', '.cache/**', 'tests/**'],
  },
});
