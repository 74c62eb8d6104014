import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';
import { root } from '../tools/install.mjs';

const roads = {
  root,
  // a busy machine is slow, and a road that waits for what comes loses nothing by its patience
  testTimeout: 240_000,
  expect: { poll: { timeout: 30_000 } },
  hookTimeout: 240_000,
  // hundreds of roads run side by side, and on a busy machine one of them may be too late: a fault is there again
  retry: 1,
  // each file has a broker and pages of its own
  isolate: false,
  execArgv: ['--import', './tests/oneDay.mjs'],
};

const FOR_SPARING = ['orderbook', 'depository', 'quote', 'refusals', 'refusedPositions', 'refusedMoney'];
/** Shares that are kept and futures that are carried forward have one name there. */
const FOR_ONE_NAME = ['positions', 'depository'];
/** In their order they begin before all others, or the last of them would run alone for minutes. */
const LONGEST = [
  'depository',
  'copies',
  'order',
  'windowsWebkit',
  'questions',
  'contracts',
  'funds',
  'orderbook',
  'plans',
  'clients',
  'refusals',
  'lostFiles',
  'positions',
  'contractsOfMovers',
  'login',
  'refusedPositions',
  'windows',
  'asleep',
  'accessResearch',
  'access',
  'alerts',
  'shell',
  'market',
  'webkit',
  'refusedMoney',
  'hosts',
  'sending',
  'morning',
  'watchlist',
  'accessTrading',
  'chart',
  'preferences',
  'webkitReturn',
  'quote',
  'keyboard',
  'channel',
  'lookup',
  'taps',
  'push',
  'content',
  'portfolio',
  'webkitMoney',
  'webkitTyping',
  'notices',
];

class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const place = ({ moduleId, project }: TestSpecification) => {
      // a worker serves one project: who goes on with another one starts anew, with a browser of its own
      if (project.name !== 'roads') return -1;
      const found = LONGEST.findIndex((name) => moduleId.endsWith(`/${name}.road.ts`));
      return found < 0 ? LONGEST.length : found;
    };
    return (await super.sort(files)).sort((one, other) => place(one) - place(other));
  }
}

const filesOf = (names: readonly string[]) => names.map((name) => `tests/roads/${name}.road.ts`);

/**
 * Roads through the real application: npx vitest run --config tests/roads.config.ts NAME
 * Those that read most are run once more against a broker that writes no more than he must: --project sparing,
 * and those of positions and deliveries against one that has one name for two products: --project 'one name'
 * On a slow and busy phone, where faults of timing show: SLOW_PHONE=1 npx vitest run ... --retry=0
 * On a slow line, where taps are quicker than the broker: LATE_ANSWERS=500 npx vitest run ... --retry=0
 * On Linux, where each process stands still about every five seconds: STALLS=5 npx vitest run ... --retry=0
 */
export default defineConfig({
  test: {
    root,
    globalSetup: ['tests/prepare.ts'],
    // half of their time they wait, as a client would
    maxWorkers: 2 * availableParallelism(),
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        test: {
          ...roads,
          name: 'roads',
          include: ['tests/roads/*.road.ts'],
          provide: { isSparing: false, productNames: '' },
        },
      },
      {
        test: {
          ...roads,
          name: 'sparing',
          include: filesOf(FOR_SPARING),
          provide: { isSparing: true, productNames: '' },
        },
      },
      {
        test: {
          ...roads,
          name: 'one name',
          include: filesOf(FOR_ONE_NAME),
          provide: { isSparing: false, productNames: 'DELIVERY:Normal;CARRYFORWARD:Normal' },
        },
      },
    ],
  },
});
