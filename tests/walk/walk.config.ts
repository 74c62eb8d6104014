import { defineConfig } from 'vitest/config';
import type { Reporter, TestModule } from 'vitest/node';
import { root } from '../../tools/install.mjs';

export interface Walked {
  seeds: number[];
  steps: number;
  /** What was looked at, by its name. */
  seen: Record<string, number>;
  faults: string[];
}

declare module 'vitest' {
  interface TaskMeta {
    walked?: Walked;
  }
  interface ProvidedContext {
    /** The first seed of this walker, and how many walk beside him. */
    firstSeed: number;
    walkers: number;
  }
}

const walkers = Number(process.env['WALKERS'] ?? 1);
const firstSeed = Number(process.env['SEED'] ?? Date.now() % 100_000);

/** Says in the end how far all have walked and what they saw. */
const summary: Reporter = {
  onTestRunEnd(modules: readonly TestModule[]) {
    const all = modules.flatMap((file) =>
      [...file.children.allTests()].flatMap((test) => test.meta().walked ?? []),
    );
    const seen: Record<string, number> = {};
    for (const walk of all)
      for (const [name, count] of Object.entries(walk.seen)) seen[name] = (seen[name] ?? 0) + count;
    const steps = all.reduce((sum, walk) => sum + walk.steps, 0);
    const seeds = all.flatMap((walk) => walk.seeds).sort((a, b) => a - b);
    const faults = all.flatMap((walk) => walk.faults);
    const figures = Object.entries(seen).map(([name, count]) => `${count.toLocaleString('en')} ${name}`);
    console.log(
      [
        '',
        `${steps.toLocaleString('en')} steps, seeds ${seeds.join(', ')}`,
        figures.join(', '),
        faults.length > 0 ? `${faults.length} faults:` : 'No fault',
        ...faults,
        '',
      ].join('\n'),
    );
  },
};

export default defineConfig({
  test: {
    root,
    globalSetup: ['tests/prepare.ts'],
    maxWorkers: walkers,
    reporters: ['default', summary],
    projects: Array.from({ length: walkers }, (_, at) => ({
      test: {
        name: `walker ${at + 1}`,
        root,
        include: [`tests/walk/${process.env['WALK'] ?? 'random'}.walk.ts`],
        testTimeout: 24 * 60 * 60 * 1000,
        hookTimeout: 240_000,
        provide: { firstSeed: firstSeed + at, walkers },
      },
    })),
  },
});
