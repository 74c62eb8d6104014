#!/usr/bin/env node
import { spawn } from 'node:child_process';
import { readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { relative } from 'node:path';
import { findChromium, installChromium, NO_CHROMIUM } from './chromium.mjs';
import { installPackages, root } from './install.mjs';
import { hasWebKit, installWebKit } from './webkit.mjs';

const TSC = 'node_modules/typescript/bin/tsc';
const BIOME = 'node_modules/@biomejs/biome/bin/biome';
const VITEST = 'node_modules/vitest/vitest.mjs';

installPackages();
// what the plug-ins for phones stand on
installPackages(`${root}tools/phone/`, '--omit=optional', '--loglevel=error');
const chromium = findChromium() ?? installChromium();
if (chromium) process.env.CHROMIUM = chromium;
if (!hasWebKit() && !installWebKit())
  console.log('There is no WebKit here, the engine of iPhones: its roads are skipped.');

// nobody looks at the hundreds of pictures of a whole run, and a quarter of them is drawn much sooner
process.env.PICTURE_SCALE ??= '0.5';

const broken = [];
/** On a busy machine a test may be too late; what stands here in each run has a fault. */
const atSecondTry = [];
let passed = 0;
let failed = 0;

await step('Type check', TSC, '--noEmit');
await step('Linter', BIOME, 'ci', '--colors=off', '--error-on-warnings', '.');
await tests('Unit tests');
if (chromium) await tests('Roads', '--config', 'tests/roads.config.ts');
else {
  console.log(`\nRoads\n${NO_CHROMIUM}`);
  broken.push('Roads');
}

if (atSecondTry.length > 0) console.log(`\nPassed at the second try only:\n  ${atSecondTry.join('\n  ')}`);
if (broken.length > 0) {
  console.log(`\nFailed: ${broken.join(', ')}`);
  process.exitCode = 1;
}
console.log(`\n${passed} passed, ${failed} failed`);

async function step(name, program, ...args) {
  console.log(`\n${name}`);
  const start = performance.now();
  const child = spawn(process.execPath, [program, ...args], { cwd: root, stdio: 'inherit' });
  const code = await new Promise((resolve) => child.on('close', resolve));
  if (code !== 0) broken.push(name);
  console.log(`${name}: ${((performance.now() - start) / 1000).toFixed(1)} s`);
}

/** Counts what really ran; a file that broke before its first test is one failure. */
async function tests(name, ...args) {
  const report = `${tmpdir()}/test-report-${process.pid}.json`;
  await step(
    name,
    VITEST,
    'run',
    ...args,
    ...process.argv.slice(2),
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
  );
  try {
    const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'));
    passed += numPassedTests;
    failed += numFailedTests;
    failed += testResults.filter(
      (file) => file.status === 'failed' && file.assertionResults.length === 0,
    ).length;
    for (const { name, assertionResults } of testResults)
      for (const { status, fullName, failureMessages } of assertionResults)
        if (status === 'passed' && failureMessages.length > 0)
          atSecondTry.push(`${relative(root, name)}: ${fullName}\n    ${failureMessages[0].split('\n')[0]}`);
  } catch {
    failed++;
  }
  rmSync(report, { force: true });
}
