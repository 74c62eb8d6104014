/*
 * Brings the packages of a folder up to date before a tool uses them. It first ends the process if
 * this Node is outside the range in package.json, then compares the times of npm's record and the
 * lock file, and runs npm only if the record is missing or older. A failing npm ends the process
 * too.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, statSync, utimesSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

/**
 * Ends in a slash, so paths are simply appended.
 */
export const root = fileURLToPath(new URL('..', import.meta.url));

/** Runs with no packages there yet, so it may import nothing but Node's own modules. */
export function installPackages(folder = root, ...options) {
  requireNode();
  const installed = `${folder}node_modules/.package-lock.json`;
  const isNew = !existsSync(installed);
  if (!isNew && statSync(installed).mtimeMs >= statSync(`${folder}package-lock.json`).mtimeMs) return;
  console.log('Installing packages ...');
  run(folder, 'npm', [isNew ? 'ci' : 'install', '--no-progress', ...options]);
  // Should npm leave its record untouched, the next start would install again.
  const now = new Date();
  utimesSync(installed, now, now);
}

function requireNode() {
  const { engines } = JSON.parse(readFileSync(`${root}package.json`, 'utf8'));
  const { node } = process.versions;
  if (isWithin(engines.node, node)) return;
  console.error(`This needs Node ${engines.node}, and you have ${node}.`);
  process.exit(1);
}

/** Whether a range such as "^20.19 || >=24" has this version. */
export function isWithin(range, version) {
  const [major, minor] = version.split('.').map(Number);
  return range.split(' || ').some((part) => {
    // "^20.19" takes 20.20 but not 22.0; ">=24" has a least minor of 0 and takes later majors too.
    const [first, least = 0] = part.replace(/^\D+/, '').split('.').map(Number);
    return major === first ? minor >= least : part.startsWith('>=') && major > first;
  });
}

function run(folder, command, args) {
  const { status, error } = spawnSync(command, args, {
    cwd: folder,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (status === 0) return;
  console.error(error?.message ?? `${command} ${args.join(' ')} failed`);
  process.exit(status ?? 1);
}
