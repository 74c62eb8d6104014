import { createHash } from 'node:crypto';
import type { Plugin } from 'vite';
import { defineConfig } from 'vitest/config';
import application from './capacitor.config.json' with { type: 'json' };

/**
 * Only scripts of the application run: whatever slips into the page from outside stays dead. Addresses are left
 * open, because servers and content vendors are known only after the start.
 */
const contentSecurityPolicy: Plugin = {
  name: 'content-security-policy',
  transformIndexHtml: {
    order: 'post',
    handler(page) {
      const inline = Array.from(page.matchAll(/<script>(.*?)<\/script>/gs), ([, code = '']) => {
        const hash = createHash('sha256').update(code.replaceAll('\r\n', '\n')).digest('base64');
        return ` 'sha256-${hash}'`;
      });
      const content = `script-src 'self'${inline.join('')}; object-src 'none'; base-uri 'none'; form-action 'none'`;
      const attrs = { 'http-equiv': 'Content-Security-Policy', content };
      return [{ tag: 'meta', attrs, injectTo: 'head-prepend' }];
    },
  },
};

const FIRST_SCREEN = /\/(ctrl_App|shell\/Menu|ctrl_MarketMain|market\/MarketMain)\.ts$/;

export default defineConfig({
  base: './',
  plugins: [contentSecurityPolicy],
  define: { 'import.meta.env.VITE_APP_NAME': JSON.stringify(application.appName) },
  build: {
    target: 'es2022',
    assetsInlineLimit: 0,
    // the table of screens names every screen, also the few that the start holds already
    rolldownOptions: {
      checks: { ineffectiveDynamicImport: false },
      // what every client opens first comes in one file: a phone pays for each request
      output: { codeSplitting: { groups: [{ name: 'market', test: FIRST_SCREEN }] } },
    },
  },
  test: {
    include: ['src/**/*.test.ts', 'practice/**/*.test.ts', 'tools/**/*.test.ts'],
    setupFiles: ['tests/setup.ts'],
    // a busy machine is slow, and a test that waits for what comes loses nothing by its patience
    testTimeout: 240_000,
    expect: { poll: { timeout: 20_000 } },
    restoreMocks: true,
  },
});
