import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { root } from '../tools/install.mjs';

const roads = {
  root,
  // a busy machine is slow, and a road that waits for what comes loses nothing by its patience
  testTimeout: 240_000,
  expect: { poll: { timeout: 30_000 } },
  hookTimeout: 240_000,
  // each file has a broker and pages of its own
  isolate: false,
};

const FOR_SPARING = ['orderbook', 'depository', 'quote'];

/**
 * Roads through the real application: npx vitest run --config tests/roads.config.ts NAME
 * Those that read most are run once more against a broker that writes no more than he must: --project sparing
 */
export default defineConfig({
  test: {
    root,
    globalSetup: ['tests/prepare.ts'],
    // a road waits more than it works
    maxWorkers: Math.ceil(availableParallelism() * 1.5),
    projects: [
      {
        test: { ...roads, name: 'roads', include: ['tests/roads/*.road.ts'], provide: { isSparing: false } },
      },
      {
        test: {
          ...roads,
          name: 'sparing',
          include: FOR_SPARING.map((name) => `tests/roads/${name}.road.ts`),
          provide: { isSparing: true },
        },
      },
    ],
  },
});
