import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { pathToFileURL } from 'node:url';
import { build } from 'vite';
import { root } from './install.mjs';

export const keyFolder = `${root}.practice`;

/** What one run builds, gone when it ends: two runs at a time never write over each other. */
export function runFolder() {
  mkdirSync(keyFolder, { recursive: true });
  const folder = mkdtempSync(`${keyFolder}/run-`);
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

/** Bundles the practice broker, which is TypeScript, and loads it. */
export async function loadBroker(folder) {
  const outDir = `${folder}/broker`;
  await build({
    root,
    configFile: false,
    logLevel: 'warn',
    build: { ssr: 'practice/broker.ts', outDir, target: 'node20' },
  });
  return import(pathToFileURL(`${outDir}/broker.js`).href);
}

/** What an application has to know of the practice broker before it starts. */
export function settingsFor(baseUrl, publicKey) {
  return {
    VITE_BASE_URL: baseUrl,
    VITE_RSA_PUBLIC_KEY: publicKey,
    VITE_MAP_TILES: `${baseUrl}pages/tiles/{z}/{x}/{y}.svg`,
    VITE_BQ_FIRM_NUMBER: 'EQ01',
    VITE_BQ_COMMODITY_FIRM_NUMBER: 'CO01',
  };
}

/** Builds the application for the broker that holds this key and serves both from one origin. */
export async function buildSite(outDir, publicKey) {
  Object.assign(process.env, settingsFor('/', publicKey));
  await build({ root, logLevel: 'warn', build: { outDir, emptyOutDir: true, reportCompressedSize: false } });
}
