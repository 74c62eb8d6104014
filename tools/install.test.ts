/*
 * Checks which versions of Node are accepted, and that the tools refuse an old one before they
 * need any package. For the second, a copy of the tools without packages is started in processes
 * of their own that are told a false version.
 */
import { spawnSync } from 'node:child_process';
import { cpSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { isWithin, root } from './install.mjs';

const { engines } = JSON.parse(readFileSync(`${root}package.json`, 'utf8'));

test('The packages run on these versions of Node, and on no others', () => {
  const suits = (version: string) => isWithin(engines.node, version);
  expect(['20.19.0', '20.20.2', '22.13.0', '24.0.0', '25.1.0', '26.15.1'].filter(suits)).toHaveLength(6);
  expect(['18.20.8', '20.11.1', '21.7.3', '22.9.0', '23.11.1'].filter(suits)).toEqual([]);
});

/** As somebody has it who has just cloned it: no packages. */
const clone = mkdtempSync(join(tmpdir(), 'clone-'));
for (const name of ['package.json', 'tools'])
  cpSync(root + name, join(clone, name), {
    recursive: true,
    // Folders of packages may also lie within tools.
    filter: (path) => !path.endsWith('node_modules'),
  });
afterAll(() => rmSync(clone, { recursive: true }));

/**
 * Loaded by --import ahead of the tool, so the tool already reads the false version when it
 * starts.
 */
const OLD = `data:text/javascript,Object.defineProperty(process, 'versions', { value: { node: '20.11.1' } })`;

test.each([['start'], ['test'], ['bench'], ['phone', 'android']])(
  'npm run %s says which Node it needs before it installs anything',
  (name, ...options) => {
    const { stdout, stderr, status } = spawnSync(
      process.execPath,
      ['--import', OLD, join(clone, 'tools', `${name}.mjs`), ...options],
      { encoding: 'utf8' },
    );
    // The empty first entry matters: "Installing packages ..." would appear there.
    expect([stdout, stderr, status]).toEqual([
      '',
      `This needs Node ${engines.node}, and you have 20.11.1.\n`,
      1,
    ]);
  },
);
