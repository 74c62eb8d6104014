import { defineConfig } from 'vitest/config';
import { root } from '../../tools/install.mjs';

export default defineConfig({
  test: {
    root,
    include: ['tests/walk/*.walk.ts'],
    globalSetup: ['tests/prepare.ts'],
    testTimeout: 24 * 60 * 60 * 1000,
    hookTimeout: 240_000,
  },
});
