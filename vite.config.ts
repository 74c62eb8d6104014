import { defineConfig } from 'vitest/config';

export default defineConfig({
  base: './',
  build: {
    target: 'es2022',
    assetsInlineLimit: 0,
    // the table of screens names every screen, also the few that the start holds already
    rolldownOptions: { checks: { ineffectiveDynamicImport: false } },
  },
  test: {
    include: ['src/**/*.test.ts', 'practice/**/*.test.ts', 'tools/**/*.test.ts'],
    setupFiles: ['tests/setup.ts'],
    restoreMocks: true,
  },
});
