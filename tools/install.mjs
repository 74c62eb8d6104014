import { spawnSync } from 'node:child_process';
import { existsSync, statSync, utimesSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

export const root = fileURLToPath(new URL('..', import.meta.url));

/** Runs with no packages there yet, so it may import nothing but Node's own modules. */
export function installPackages(folder = root, ...options) {
  const installed = `${folder}node_modules/.package-lock.json`;
  const isNew = !existsSync(installed);
  if (!isNew && statSync(installed).mtimeMs >= statSync(`${folder}package-lock.json`).mtimeMs) return;
  console.log('Installing packages ...');
  run(folder, 'npm', [isNew ? 'ci' : 'install', '--no-progress', ...options]);
  const now = new Date();
  utimesSync(installed, now, now);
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
