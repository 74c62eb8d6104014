import { defineConfig } from 'vitest/config';

/** Roads through the real application: npx vitest run --config tests/roads.config.ts NAME */
export default defineConfig({
  test: {
    root: new URL('..', import.meta.url).pathname,
    include: ['tests/roads/*.road.ts'],
    globalSetup: ['tests/prepare.ts'],
    testTimeout: 30_000,
    hookTimeout: 60_000,
    maxWorkers: '50%',
  },
});
