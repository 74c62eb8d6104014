import { defineConfig } from 'vitest/config';
import type { Reporter, TestModule } from 'vitest/node';
import { root } from '../tools/install.mjs';

interface Measure {
  name: string;
  value: number;
  unit: string;
  limit?: number;
}

declare module 'vitest' {
  interface TaskMeta {
    measures?: Measure[];
  }
}

/** Prints what the benchmarks measured, after everything else. */
const results: Reporter = {
  onTestRunEnd(modules: readonly TestModule[]) {
    const rows = modules.flatMap((file) =>
      [...file.children.allTests()].flatMap((test) => test.meta().measures ?? []),
    );
    const width = Math.max(0, ...rows.map((row) => row.name.length));
    const lines = rows.map(({ name, value, unit, limit }) => {
      const figure = value.toLocaleString('en', { maximumFractionDigits: value < 10 ? 2 : 0 });
      const bound = limit === undefined ? '' : `  (limit ${limit.toLocaleString('en')})`;
      return `  ${name.padEnd(width)}  ${figure.padStart(9)} ${unit}${bound}`;
    });
    console.log(`\n${lines.join('\n')}\n`);
  },
};

/** Benchmarks: npm run bench NAME */
export default defineConfig({
  test: {
    root,
    include: ['tests/bench/*.ts'],
    globalSetup: ['tests/prepare.ts'],
    testTimeout: 120_000,
    expect: { poll: { timeout: 30_000 } },
    hookTimeout: 60_000,
    execArgv: ['--import', './tests/oneDay.mjs'],
    // one after the other, or they would measure each other
    fileParallelism: false,
    reporters: ['default', results],
  },
});
