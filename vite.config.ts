import { createHash } from 'node:crypto';
import { availableParallelism } from 'node:os';
import type { Plugin } from 'vite';
import { defineConfig } from 'vitest/config';
import application from './capacitor.config.json' with { type: 'json' };
import project from './package.json' with { type: 'json' };
import { requireSetting } from './tools/phone/settings.mjs';

/** Nobody could log in without it. */
const serverKey: Plugin = {
  name: 'server-key',
  apply: 'build',
  configResolved: ({ env }) => requireSetting(env, 'VITE_RSA_PUBLIC_KEY'),
};

/**
 * Only scripts of the application run: whatever slips into the page from outside stays dead. Addresses are left
 * open, because servers and content vendors are known only after the start. A worker has its code from the page.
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
      const content = `script-src 'self'${inline.join('')}; worker-src blob:; object-src 'none'; base-uri 'none'; form-action 'none'`;
      const attrs = { 'http-equiv': 'Content-Security-Policy', content };
      return [{ tag: 'meta', attrs, injectTo: 'head-prepend' }];
    },
  },
};

/**
 * Safari breaks off code that is loading when its page is left, a moment before the page hears of it, and may show that
 * page again. So all code that comes later has a second try after a pause, in which a page that is left stands still.
 * Of a style sheet that it breaks off later it says nothing, and may leave an empty one. So a page that is back tells
 * each that it has failed; for those that have come, nobody listens any more.
 */
const secondTry: Plugin = {
  name: 'second-try',
  apply: 'build',
  transform: {
    filter: { id: /vite\/preload-helper/ },
    handler(code) {
      const helper = 'export const __vitePreload =';
      if (!code.includes(helper)) this.error('Code that comes later would have no second try');
      return `${code.replace(helper, 'const load =')};
export const __vitePreload = (...code) =>
  load(...code).catch(() => new Promise((next) => setTimeout(next, 1000)).then(() => load(...code)));
addEventListener('pageshow', ({ persisted }) => {
  if (!persisted) return;
  for (const link of document.querySelectorAll('link[rel=stylesheet]')) link.dispatchEvent(new Event('error'));
});`;
    },
  },
};

/** The screens of a capability come together: a client who opens one opens the next. */
const capabilityOf = (file: string) =>
  /\/src\/(?:Controllers|templates|Trading)\/(\w+)\//.exec(file)?.[1] ?? null;

/**
 * What comes in one file, because a phone pays for each request: what everybody opens first, with the little that its
 * forms share with a login, what content vendors tell guests there, what a login needs, what trades, up to the result:
 * nothing may be missing after a "Yes". Each brings what it needs, unless one above it has it already.
 */
const TOGETHER: Record<string, RegExp> = {
  start:
    /\/(src\/app|ctrl_App|shell\/Menu|ctrl_MarketMain|market\/MarketMain|directives\/(submitted|takesFocus))\.ts$|signIn\.css$/,
  guests: /\/content\/(quotes|indices|movers)\.ts$/,
  login: /\/(ctrl_Login|login\/Login)\.ts$/,
  trading:
    /\/(tradingStart|DPGateway\/accounts|Trading\/portfolio\/holdings|Trading\/known\/\w+|alerts\/store|scripCache|addendumNotices|ctrl_Order(Entry|Result)|order\/(OrderEntry|OrderResult|EDISRequestSummary))\.ts$/,
  map: /\/leaflet\/|\/(ctrl_)?BranchLoc\.ts$/,
};

/** Newer Nodes have an empty `localStorage` of their own, which hides that of a test's page. */
const withoutStorage = ['--no-experimental-webstorage'].filter((option) =>
  process.allowedNodeEnvironmentFlags.has(option),
);

export default defineConfig({
  base: './',
  plugins: [serverKey, contentSecurityPolicy, secondTry],
  define: {
    'import.meta.env.VITE_APP_NAME': JSON.stringify(application.appName),
    'import.meta.env.VITE_APP_VERSION': JSON.stringify(project.version),
  },
  build: {
    // the oldest that the projects for phones let in
    target: ['es2022', 'safari16', 'chrome110'],
    assetsInlineLimit: 0,
    // how much comes before the first screen is a benchmark
    chunkSizeWarningLimit: 600,
    // the table of screens names every screen, also the few that the start holds already
    rolldownOptions: {
      checks: { ineffectiveDynamicImport: false },
      output: {
        codeSplitting: {
          groups: [
            ...Object.entries(TOGETHER).map(([name, test], at) => ({ name, test, priority: 10 - at })),
            { name: capabilityOf, debugName: 'capability' },
          ],
        },
      },
    },
  },
  test: {
    include: ['src/**/*.test.ts', 'practice/**/*.test.ts', 'tools/**/*.test.ts'],
    setupFiles: ['tests/setup.ts'],
    execArgv: ['--import', './tests/oneDay.mjs', ...withoutStorage],
    // a busy machine is slow, and a test that waits for what comes loses nothing by its patience
    testTimeout: 240_000,
    hookTimeout: 240_000,
    // as for the roads: one of thousands may be too late on a busy machine, and a fault is there again
    retry: 1,
    // most of their time they wait, as a client would
    maxWorkers: 2 * availableParallelism(),
    expect: { poll: { timeout: 20_000 } },
    restoreMocks: true,
  },
});
