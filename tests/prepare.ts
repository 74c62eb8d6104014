import { readdirSync } from 'node:fs';
import { build } from 'vite';
import type { TestProject } from 'vitest/node';
import { KeyPair } from '../practice/keys';
import { buildSite, keyFolder, runFolder } from '../tools/build.mjs';
import { findChromium, NO_CHROMIUM } from '../tools/chromium.mjs';
import { root } from '../tools/install.mjs';
import { standStill } from './stalls';

declare module 'vitest' {
  interface ProvidedContext {
    site: string;
    chromium: string;
    /** Brokers write no more than they must. */
    isSparing: boolean;
    /** What brokers call their products; the built-in names where it is empty. */
    productNames: string;
  }
}

/** Once for all roads and benchmarks: the built application and the pages of `tests/pages`. */
export default async function prepare(project: TestProject) {
  const executablePath = findChromium();
  if (!executablePath) throw new Error(NO_CHROMIUM);
  const site = `${runFolder()}/site`;
  await buildSite(site, KeyPair.open(keyFolder).xml);
  await buildPages(site);
  project.provide('site', site);
  project.provide('chromium', executablePath);
  const secondsBetween = Number(process.env['STALLS'] ?? 0);
  return secondsBetween > 0 ? standStill(secondsBetween) : undefined;
}

/** Small pages that show one part of the application by itself, and `screens.html`, which opens any of its screens. */
async function buildPages(site: string) {
  const folder = `${root}tests/pages`;
  const whole = `${folder}/screens.html`;
  const pages = readdirSync(folder)
    .filter((name) => name.endsWith('.html'))
    .map((name) => `${folder}/${name}`);
  const buildInto = (input: string | string[], output = {}) =>
    build({
      root,
      logLevel: 'warn',
      build: {
        outDir: site,
        emptyOutDir: false,
        reportCompressedSize: false,
        rolldownOptions: { input, output },
      },
    });
  await buildInto(whole);
  // a file that holds the start of the application as well would start it on each of them
  await buildInto(
    pages.filter((page) => page !== whole),
    { codeSplitting: true },
  );
}
