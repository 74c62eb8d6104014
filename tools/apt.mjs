/*
 * Finds programs on PATH and, on Debian and its relatives, installs them through apt. The
 * installer first settles which apt command may run without a password, then refreshes the package
 * lists and tries the names in turn until the caller's check succeeds. A failing apt throws
 * nothing, so callers have to look for the program again afterwards.
 */
import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';

/** Debian and Ubuntu have them among their packages; elsewhere they are the developer's to install. */
export function installWithApt(title, names, isThere, options = ['--no-install-recommends']) {
  const apt = aptCommand();
  if (!apt) return;
  console.log(`Installing ${title} ...`);
  const run = (...args) =>
    spawnSync(apt[0], [...apt.slice(1), ...args], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
  run('update');
  // One name may hold several packages parted by spaces. Names after the first that satisfies
  // isThere() are skipped.
  for (const name of names) if (!isThere()) run('install', '-y', ...options, ...name.split(' '));
}

function aptCommand() {
  if (!existsSync('/etc/os-release')) return undefined;
  if (!/^ID(_LIKE)?=.*(debian|ubuntu)/m.test(readFileSync('/etc/os-release', 'utf8'))) return undefined;
  if (process.getuid?.() === 0) return ['apt-get', '-q'];
  // With -n sudo fails where it would otherwise wait for a password.
  const mayInstall = spawnSync('sudo', ['-n', 'true'], { stdio: 'ignore' }).status === 0;
  return mayInstall ? ['sudo', '-n', 'apt-get', '-q'] : undefined;
}

/** Where a program stands on PATH. */
export function findProgram(name) {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    const path = join(folder, process.platform === 'win32' ? `${name}.exe` : name);
    if (isProgram(path)) return path;
  }
  return undefined;
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
