import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { root } from '../tools/install.mjs';

/** Roads through the real application: npx vitest run --config tests/roads.config.ts NAME */
export default defineConfig({
  test: {
    root,
    include: ['tests/roads/*.road.ts'],
    globalSetup: ['tests/prepare.ts'],
    // a busy machine is slow, and a road that waits for what comes loses nothing by its patience
    testTimeout: 240_000,
    expect: { poll: { timeout: 30_000 } },
    hookTimeout: 240_000,
    // a road waits more than it works
    maxWorkers: Math.ceil(availableParallelism() * 1.5),
    // each file has a broker and pages of its own
    isolate: false,
  },
});
