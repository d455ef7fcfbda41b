import { availableParallelism } from 'node:os';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

const outside = ['**/node_modules/**', '.build/**'];
/** What is waited for comes at once, but for a machine that is busy with other things. */
const expect = { poll: { timeout: 60_000 } };
/** An app with its browsers, agent and encoder keeps two cores busy; the end of a run tells how busy all of them were. */
const appsAtOnce = Math.min(
  Number(process.env.VITEST_MAX_WORKERS) || Infinity,
  Math.max(1, Math.round(availableParallelism() / 2)),
);

/** Short to read and long to run. By themselves larger files begin first, and these would be waited for in the end. */
const LONGEST = [
  ...['filmKinds', 'podcast', 'gateways', 'guideFilms', 'remoteTracks', 'handEdits', 'making'],
  ...['quickEdits', 'export', 'account'],
];

class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const place = ({ moduleId }: TestSpecification) => {
      const at = LONGEST.findIndex((name) => moduleId.endsWith(`/tests/${name}.e2e.ts`));
      return at < 0 ? LONGEST.length : at;
    };
    return (await super.sort(files)).toSorted((one, other) => place(one) - place(other));
  }
}

/**
 * Without isolation a run is three times as fast, but module variables, globals and `process.env` live on into the
 * next file: no mutable state at module level, and everything is put back in `afterEach`. The few files that cannot
 * live with that end in `.isolated.test.ts`. Pages share one document, so their tests are always apart, in contexts of
 * their own; the threads go on, so that jsdom is read once in each.
 */
export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        test: {
          name: 'node',
          expect,
          include: ['packages/**/*.test.ts', 'app/**/*.test.ts', 'dev/**/*.test.ts', 'scripts/**/*.test.ts'],
          exclude: [...outside, '**/*.dom.test.ts', '**/*.isolated.test.ts'],
          setupFiles: ['./scripts/testSetup.mjs'],
          // Not threads: a program that one of them starts holds the files of all the others open for a moment, and a
          // script that has just been written then cannot be run (ETXTBSY). They would share four threads for files, too.
          pool: 'forks',
          isolate: false,
          testTimeout: 180_000,
          hookTimeout: 60_000,
          experimental: { fsModuleCache: true },
        },
      },
      {
        test: {
          name: 'isolated',
          // These start the whole app, agents, browsers and encoders.
          expect: { poll: { timeout: 120_000 } },
          include: ['{packages,app,dev}/**/*.isolated.test.ts'],
          exclude: outside,
          pool: 'forks',
          testTimeout: 300_000,
          hookTimeout: 300_000,
          experimental: { fsModuleCache: true },
        },
      },
      {
        test: {
          name: 'pages',
          expect,
          include: ['{packages,app}/**/*.test.tsx', '{packages,app}/**/*.dom.test.ts'],
          exclude: outside,
          environment: 'jsdom',
          setupFiles: ['./scripts/pageTestSetup.mjs'],
          pool: 'vmThreads',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          experimental: { fsModuleCache: true },
        },
      },
      {
        test: {
          name: 'e2e',
          expect: { poll: { timeout: 90_000 } },
          include: ['tests/**/*.e2e.ts'],
          exclude: outside,
          pool: 'forks',
          maxWorkers: appsAtOnce,
          sequence: { groupOrder: 1 },
          testTimeout: 300_000,
          hookTimeout: 300_000,
          experimental: { fsModuleCache: true },
        },
      },
    ],
  },
});
