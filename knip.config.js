/*
 * Tells knip where each workspace begins, which files belong to it, and which findings to pass
 * over. Entries are files that are reached without an import, such as scripts, workers and pages;
 * what neither they nor their imports reach is reported as unused.
 */
import { ahead, exportsAhead } from './scripts/ahead.data.mjs';

/** Found by their tools, not by an import. */
const settings = ['oxlint.config.mjs', 'knip.config.js', 'vitest.config.ts', 'app/renderer/vite.config.ts'];
/**
 * Files whose exports are used without an import that knip can follow. They are still reported if
 * the whole file is unused, unlike those from `ahead.data.mjs`, for which `files` is ignored too.
 */
const found = [
  'dev/agent/package/launcher.mjs',
  'dev/service/services/*.ts',
  'bench/rows/*.ts',
  'packages/footage/src/faces/library.d.ts',
];

export default {
  workspaces: {
    '.': {
      entry: ['scripts/*.mjs', 'dev/**/*.{ts,tsx,mjs}', 'tests/**/*.{ts,tsx}', 'bench/**/*.ts', 'oxlint.config.mjs'],
      project: ['scripts/**/*.mjs', 'dev/**/*.{ts,mjs}', 'tests/**/*.ts', 'bench/**/*.ts'],
    },
    'packages/*': {
      entry: ['src/**/*.{worker,process,testkit}.ts', 'src/main.ts'],
      project: ['src/**/*.{ts,tsx}'],
    },
    'app/main': { entry: ['main.ts', '**/*.{worker,process}.ts'], project: ['**/*.ts'] },
    'app/renderer': { entry: ['*.html', 'vite.config.ts', '**/*.worker.ts'], project: ['**/*.{ts,tsx}'] },
    'app/shared': { project: ['**/*.ts'] },
  },
  ignoreWorkspaces: ['packages/studio-contracts'],
  ignoreBinaries: ['setsid'],
  ignoreDependencies: [
    // Small films of the tests bring them along, as people's films do.
    ...['animejs', 'chart.js', 'd3', 'p5', 'pixi.js', 'three'],
    '@ffmpeg-installer/ffmpeg',
    '@ffprobe-installer/ffprobe',
    '@fontsource-variable/.*',
    'jscpd',
    'oxlint',
    'oxlint-tsgolint',
    'tailwindcss',
  ],
  ignoreIssues: {
    ...Object.fromEntries(
      [...Object.values(ahead).flat(), ...exportsAhead].map((file) => [file, ['exports', 'types', 'files']]),
    ),
    ...Object.fromEntries([...settings, ...found].map((files) => [files, ['exports']])),
  },
};
