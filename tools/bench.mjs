#!/usr/bin/env node
import { spawnSync } from 'node:child_process';
import { installPackages, root } from './install.mjs';

installPackages();
const args = ['node_modules/vitest/vitest.mjs', 'run', '--config', 'tests/bench.config.ts'];
const { status } = spawnSync(process.execPath, [...args, ...process.argv.slice(2)], {
  cwd: root,
  stdio: 'inherit',
});
// The status is null when a signal ended the run or it never started: that counts as failure.
process.exitCode = status ?? 1;
