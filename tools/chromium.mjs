import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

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
  for (const name of NAMES)
    for (const folder of (process.env.PATH ?? '').split(delimiter)) {
      const path = join(folder, process.platform === 'win32' ? `${name}.exe` : name);
      if (isProgram(path)) return path;
    }
  return existsSync(MAC) ? MAC : undefined;
}

/** Debian and Ubuntu have it among their packages; elsewhere it is the developer's to install. */
export function installChromium() {
  const apt = aptCommand();
  if (apt) {
    console.log('Installing Chromium ...');
    const run = (...args) =>
      spawnSync(apt[0], [...apt.slice(1), ...args], {
        stdio: ['ignore', 'ignore', 'inherit'],
        env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      });
    run('update');
    // not every release has the smaller one
    for (const name of [HEADLESS, 'chromium'])
      if (!findChromium()) run('install', '-y', '--no-install-recommends', name);
  }
  return findChromium();
}

function aptCommand() {
  if (!existsSync('/etc/os-release')) return undefined;
  if (!/^ID(_LIKE)?=.*(debian|ubuntu)/m.test(readFileSync('/etc/os-release', 'utf8'))) return undefined;
  if (process.getuid?.() === 0) return ['apt-get', '-q'];
  const mayInstall = spawnSync('sudo', ['-n', 'true'], { stdio: 'ignore' }).status === 0;
  return mayInstall ? ['sudo', '-n', 'apt-get', '-q'] : undefined;
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
