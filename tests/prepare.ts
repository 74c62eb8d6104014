import { existsSync, readdirSync } from 'node:fs';
import { chromium } from 'playwright-core';
import { build } from 'vite';
import type { TestProject } from 'vitest/node';
import { KeyPair } from '../practice/keys';
import { buildSite, keyFolder, runFolder } from '../tools/build.mjs';
import { findChromium, NO_CHROMIUM } from '../tools/chromium.mjs';
import { root } from '../tools/install.mjs';

declare module 'vitest' {
  interface ProvidedContext {
    site: string;
    /** One for each worker: a single one would draw for all of them. */
    browsers: string[];
    /** Brokers write no more than they must. */
    isSparing: boolean;
    /** What brokers call their products; the built-in names where it is empty. */
    productNames: string;
  }
}

/** Parts of the browser's own window: drawing them costs more than the application does. */
const UNSEEN_PARTS = ['WebUIOmniboxPopup', 'WebUIOmniboxAimPopup', 'SpareRendererForSitePerProcess'];

/** Once for all roads and benchmarks: the built application, the pages of `tests/pages`, Chromium. */
export default async function prepare(project: TestProject) {
  const executablePath = findChromium();
  if (!executablePath) throw new Error(NO_CHROMIUM);
  const site = `${runFolder()}/site`;
  const args = [
    '--no-sandbox',
    '--force-color-profile=srgb',
    '--font-render-hinting=none',
    `--disable-features=${[...UNSEEN_PARTS, 'PaintHolding'].join()}`,
  ];
  const starting = Promise.all(
    Array.from({ length: Number(project.config.maxWorkers) || 1 }, () =>
      chromium.launchServer({ executablePath, args }),
    ),
  );
  const close = async () => {
    for (const browser of await starting) await browser.close();
  };
  try {
    await buildSite(site, KeyPair.open(keyFolder).xml);
    await buildPages(site);
  } catch (error) {
    await close();
    throw error;
  }
  const browsers = await starting;
  project.provide('site', site);
  project.provide(
    'browsers',
    browsers.map((browser) => browser.wsEndpoint()),
  );
  return close;
}

/** Small pages that show one part of the application by itself. */
async function buildPages(site: string) {
  const folder = `${root}tests/pages`;
  const pages = existsSync(folder) ? readdirSync(folder).filter((name) => name.endsWith('.html')) : [];
  if (pages.length === 0) return;
  await build({
    root,
    logLevel: 'warn',
    build: {
      outDir: site,
      emptyOutDir: false,
      reportCompressedSize: false,
      rolldownOptions: {
        input: pages.map((name) => `${folder}/${name}`),
        // a file that holds the start of the application as well would start it on each of them
        output: { codeSplitting: true },
      },
    },
  });
}
