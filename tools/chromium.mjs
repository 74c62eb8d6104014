import { existsSync } from 'node:fs';
import { findProgram, installWithApt } from './apt.mjs';

export const NO_CHROMIUM =
  'No Chromium was found. Install Chromium or Google Chrome (on Debian and Ubuntu: apt-get install chromium), ' +
  'or name one with the setting CHROMIUM=/path/to/chromium.';

/** Without windows it does the same in less time. */
const HEADLESS = 'chromium-headless-shell';
const NAMES = [HEADLESS, 'chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'chrome'];
const MAC = '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome';

/** The CHROMIUM setting, or the first of the known names on PATH. */
export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  for (const name of NAMES) {
    const path = findProgram(name);
    if (path) return path;
  }
  return existsSync(MAC) ? MAC : undefined;
}

export function installChromium() {
  // not every release has the smaller one
  installWithApt('Chromium', [HEADLESS, 'chromium'], findChromium);
  return findChromium();
}
