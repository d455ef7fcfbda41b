/** Libraries that stand before their users: what a screen, a tool or a film will ask of them is built and tested. */
const ahead = [
  'packages/kit/src/**',
  'packages/core/src/{marks,limits}.ts',
  'packages/core/src/{contract,timing,lanes,sound,compile}/**',
  'packages/system/src/{reports,flags,http,files,process}/**',
  'app/renderer/frame/**',
  'app/renderer/studio/layers/**',
];
/** Found by their tools, not by an import. */
const settings = ['oxlint.config.mjs', 'knip.config.js', 'vitest.config.ts', 'app/renderer/vite.config.ts'];
const found = [
  'dev/agent/package/launcher.mjs',
  'scripts/closingLineReporter.mjs',
  'dev/service/services/*.ts',
  'bench/rows/*.ts',
];

export default {
  workspaces: {
    '.': {
      entry: ['scripts/*.mjs', 'dev/**/*.{ts,mjs}', 'tests/**/*.{ts,tsx}', 'bench/**/*.ts', 'oxlint.config.mjs'],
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
    '@ffmpeg-installer/ffmpeg',
    '@ffprobe-installer/ffprobe',
    '@fontsource-variable/.*',
    'jscpd',
    'oxlint',
    'oxlint-tsgolint',
    'tailwindcss',
  ],
  ignoreIssues: {
    ...Object.fromEntries(ahead.map((files) => [files, ['exports', 'types', 'files']])),
    ...Object.fromEntries([...settings, ...found].map((files) => [files, ['exports']])),
  },
};
