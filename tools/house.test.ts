/*
 * Holds the source tree to its house rules by reading it as text. The paths are gathered once,
 * relative to the root, and the tests filter them down to offenders and expect an empty list, so
 * that a failure names what to change. Imports are followed by pattern and not by a parser, so the
 * rules depend on how the code is formatted. Only the menu and the list of controllers are loaded
 * as modules, to be compared with files and documentation.
 */
import { readFileSync } from 'node:fs';
import { dirname, join, normalize } from 'node:path';
import { expect, test } from 'vitest';
import { menu } from '../practice/services/menu';
import { CONTROLLERS, fileOf } from '../src/screens';
import { root } from './install.mjs';

/**
 * Only the keys are wanted: the values are functions that would load the modules, and nobody calls
 * them. "../src/app.ts" becomes "src/app.ts".
 */
const paths = Object.keys(
  import.meta.glob(['../src/**/*.{ts,css}', '!../src/**/*.test.ts', '!../src/**/fixture.ts']),
).map((path) => path.replace('../', ''));
const textOf = (path: string) => readFileSync(root + path, 'utf8');

/** Each folder imports only from those on its own line and below; framework and device from nobody. */
const FLOORS = [
  ['templates', 'Controllers', 'directives'],
  ['Trading', 'DPGateway', 'PaymentGateway', 'Services'],
  ['communicator'],
  ['Common'],
  ['framework', 'device'],
];
/**
 * The second part of the path decides: src/Common/dates.ts stands on floor 3. A path outside these
 * folders gives -1, and the test of directions leaves it out.
 */
const floorOf = (path: string) => FLOORS.findIndex((folders) => folders.includes(path.split('/')[1]!));

/** Types leave no trace in the program, so they may come from anywhere. */
function importsOf(path: string): string[] {
  // The first half finds imports and re-exports, also over several lines, and the second finds
  // import() within code. Names of packages are passed over, as they begin with no dot.
  const found = textOf(path).matchAll(
    /^(?:import|export) (?!type\b)[^;]*?from '(\.[^']+)'|\bimport\('(\.[^']+)'\)/gm,
  );
  // In src/Common/dates.ts, '../device/clock' becomes src/device/clock: a path from the root,
  // without its ending.
  return Array.from(found, ([, fixed, late]) => normalize(join(dirname(path), (fixed ?? late)!)));
}

test('Imports point one way', () => {
  // A smaller number is a higher floor. Common (3) importing from Trading (1) is wrong; the
  // opposite way, or between folders of one floor, is allowed.
  const wrong = paths
    .filter((path) => path.endsWith('.ts') && floorOf(path) >= 0)
    .flatMap((path) =>
      importsOf(path)
        .filter((other) => floorOf(other) >= 0 && floorOf(other) < floorOf(path))
        .map((other) => `${path} -> ${other}`),
    );
  expect(wrong).toEqual([]);
});

test('What is known of orders and positions stands below whoever shows or changes them', () => {
  const above = /^src\/Trading\/(order|books|positions)\//;
  const wrong = paths
    .filter((path) => path.startsWith('src/Trading/known/'))
    .flatMap((path) =>
      importsOf(path)
        .filter((other) => above.test(other))
        .map((other) => `${path} -> ${other}`),
    );
  expect(wrong).toEqual([]);
});

test('Only the content services know who delivers content', () => {
  const folder = 'src/Services/content/';
  const ownPaths = paths.filter((path) => path.startsWith(folder));
  // Whoever calls readContent() counts as a vendor; the lookbehind passes over the place that
  // defines it. The slice leaves the bare name, without folder and ".ts".
  const vendors = ownPaths
    .filter((path) => /(?<!function )readContent\(/.test(textOf(path)))
    .map((path) => path.slice(folder.length, -3));
  // The settings are the optional fields declared in vendors.ts, so a new one is guarded without a
  // change here.
  const settings = Array.from(textOf(`${folder}vendors.ts`).matchAll(/^ +(\w+)\?:/gm), ([, name]) => name!);
  // Both lists come from patterns, and an empty one would leave an empty alternative in the next
  // pattern, which matches far too much.
  expect(vendors.length).toBeGreaterThan(1);
  expect(settings).toContain('AccordAllowed');
  const known = new RegExp(`/content/(${vendors.join('|')})|\\b(${settings.join('|')})\\b`);
  const others = paths.filter((path) => path.endsWith('.ts') && !ownPaths.includes(path));
  expect(others.filter((path) => known.test(textOf(path)))).toEqual([]);
});

test('Every controller that the menu names has a file, which exports that name', () => {
  // Turned round, from file name to controller, so that a file can be asked for the export it
  // owes.
  const names = new Map([...CONTROLLERS].map((name) => [fileOf(name), name]));
  expect(menu.filter(({ controller }) => controller && !CONTROLLERS.has(controller))).toEqual([]);
  const wrong = paths
    .filter((path) => /\/ctrl_\w+\.ts$/.test(path))
    .filter((path) => {
      // Cuts folders and ending away, which leaves the "ctrl_..." name that is the key of the map.
      const name = names.get(path.replace(/^.*\/|\.ts$/g, ''));
      return !name || !new RegExp(`export (?:async )?(?:function|const) ${name}\\b`).test(textOf(path));
    });
  expect(wrong).toEqual([]);
});

test('What no screen uses says so in its first line, and nothing else does', () => {
  const files = new Set(paths.filter((path) => path.endsWith('.ts')));
  const starts = /^src\/(app\.ts|Controllers\/\w+\/ctrl_|templates\/\w+\/[A-Z])/;
  // Screens and the application itself are where use begins; the loop below adds what they reach.
  const used = new Set([...files].filter((path) => starts.test(path)));
  // A Set hands out what is added during its own loop, so this follows imports of imports to the
  // end. Files that import each other do no harm, since a Set holds each once.
  for (const path of used)
    for (const [, other] of textOf(path).matchAll(/(?:^import |\bfrom |\bimport\()'(\.[^']+)'/gm)) {
      const place = normalize(join(dirname(path), other!));
      for (const file of [`${place}.ts`, `${place}/index.ts`]) if (files.has(file)) used.add(file);
    }
  // Equal answers are the wrong ones: used and yet marked, or unused and not marked.
  const silent = [...files].filter((path) => used.has(path) === textOf(path).startsWith('// No screen uses'));
  expect(silent).toEqual([]);
});

/** Where a server or an advertiser wants the time of the device, and where the broker's is reckoned from it. */
const BY_THE_DEVICE = [
  'src/Common/dates.ts',
  'src/Common/login/auditLog.ts',
  'src/Common/login/automaticLogin.ts',
  'src/Common/storedList.ts',
  'src/Services/AdvertiseService.ts',
  'src/communicator/times.ts',
  'src/framework/today.ts',
];

test('Nobody takes the day of the broker from the device', () => {
  // Finds the present moment only, such as new Date() or new Date(Date.now() + 1000). A date made
  // from a given value passes.
  const asks = /new Date\((?:Date\.now\(\))?\)|\bDate\(\)|new Date\(Date\.now/;
  const found = paths.filter((path) => path.endsWith('.ts') && asks.test(textOf(path)));
  expect(found.filter((path) => !BY_THE_DEVICE.includes(path))).toEqual([]);
});

test('No request is written with the bare number of a field', () => {
  // Finds "35=${" in a template and tagValue(35. The lookbehind spares a name that ends in a
  // digit, such as "x1=${".
  const numbered = /(?<!\w)\d+=\$\{|\btagValue\(\s*\d/;
  expect(paths.filter((path) => path.endsWith('.ts') && numbered.test(textOf(path)))).toEqual([]);
});

/** The classes of each selector of a sheet. */
function selectorsOf(path: string): string[][] {
  // Comments go first, as their braces and dots would be taken for rules and classes.
  const text = textOf(path).replace(/\/\*.*?\*\//gs, '');
  // ".a .b, .c:is(.d, .e)" gives [a, b] and [c, d, e], as commas within brackets part nothing. The
  // heads of at-rules are left out, but the rules inside them are found; steps of keyframes are
  // dropped.
  return Array.from(text.matchAll(/(?:^|[{};])\s*([^{};@]+)\{/g)).flatMap(([, list]) =>
    list!
      .split(/,(?![^(]*\))/)
      .filter((selector) => !/^\s*(from|to|\d+%)\s*$/.test(selector))
      .map((selector) => Array.from(selector.matchAll(/\.([\w-]+)/g), ([, name]) => name!)),
  );
}

test('A style sheet of a screen touches nothing but its own', () => {
  const sheets = paths.filter((path) => path.endsWith('.css'));
  const [shared, own] = [/^src\/(theme|framework|directives)/, /^src\/templates/].map((folder) =>
    sheets.filter((path) => folder.test(path)),
  );
  // Classes of the shared sheets belong to everybody, so they cannot mark a rule as a screen's
  // own.
  const everybodys = new Set(shared!.flatMap((path) => selectorsOf(path).flat()));
  const owners = new Map<string, string>();
  const wrong = new Set<string>();
  for (const path of own!)
    for (const classes of selectorsOf(path)) {
      // The first class that is not shared stands for the rule. The first sheet to use it becomes
      // its owner, and another sheet that leads with it is reported.
      const name = classes.find((each) => !everybodys.has(each));
      if (!name) wrong.add(`${path} styles ${classes.join(' ') || 'elements'}, which are not its own`);
      else if (owners.has(name) && owners.get(name) !== path)
        wrong.add(`${path} styles ${name} of ${owners.get(name)}`);
      else owners.set(name, path);
    }
  expect([...wrong]).toEqual([]);
});

/** "Net position" leads to its controller and its template, which stand in folders of one name. */
function menuTable(): string {
  const fileNamed = (folder: string, name: string) =>
    paths.find((path) => path.startsWith(`src/${folder}/`) && path.endsWith(`/${name}.ts`)) ?? '';
  const rows = new Map<string, string[]>();
  for (const { name, controller, template } of menu) {
    if (!template || !controller) continue;
    const folder = fileNamed('Controllers', fileOf(controller)).split('/')[2];
    // The name of the template is written only if its file is found; otherwise its cell stays
    // empty.
    const place = `${folder} | ${fileOf(controller)} | ${fileNamed('templates', template) && template}`;
    // Entries that share controller and template are gathered in one row, in the order of the
    // menu.
    rows.set(place, [...(rows.get(place) ?? []), name]);
  }
  const lines = [...rows].map(([place, names]) => `| ${names.join(', ')} | ${place} |`);
  return ['| in the menu | folder | controller | template |', '| --- | --- | --- | --- |', ...lines].join(
    '\n',
  );
}

test('The map of the architecture has each entry of the menu', () => {
  // The table is compared letter by letter, so a changed menu needs the same change in the
  // document.
  expect(textOf('docs/architecture.md')).toContain(menuTable());
});
