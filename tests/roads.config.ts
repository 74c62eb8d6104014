import { defineConfig } from 'vitest/config';
import { root } from '../tools/install.mjs';

/** Roads through the real application: npx vitest run --config tests/roads.config.ts NAME */
export default defineConfig({
  test: {
    root,
    include: ['tests/roads/*.road.ts'],
    globalSetup: ['tests/prepare.ts'],
    testTimeout: 60_000,
    expect: { poll: { timeout: 10_000 } },
    hookTimeout: 60_000,
    maxWorkers: '50%',
  },
});
