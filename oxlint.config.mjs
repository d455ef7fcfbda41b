// Read with `oxlint -c`; without it oxlint does not find this file and reports nothing.
// `scripts/check.mjs` proves on each run that a forbidden import is caught.

/** What a room may import of the others. Pages import the rooms of the first table, so these hold no Node module. */
const belowInPages = {
  'studio-contracts': [],
  parsers: ['studio-contracts'],
  core: ['studio-contracts', 'parsers'],
  kit: ['studio-contracts'],
  shared: ['studio-contracts'],
  sdk: ['studio-contracts', 'parsers', 'core'],
  renderer: ['studio-contracts', 'parsers', 'core', 'sdk', 'kit', 'shared'],
};
const host = ['studio-contracts', 'system', 'parsers', 'core', 'ffmpeg'];
/** What is done for each concern, a package each, lowest floor first: one may import those before it. */
const concerns = [
  'diagnostics',
  'updates',
  'account',
  'agents',
  'media',
  'words',
  'footage',
  'pictures',
  'projects',
  'making',
  'brands',
  'exports',
  'sync',
  'sharing',
  'catalogue',
  'runs',
  'styles',
  'comments',
  'podcast',
  'publish',
  'streams',
  'tools',
  'lessons',
];
const belowInNode = {
  system: ['studio-contracts'],
  ffmpeg: ['studio-contracts', 'system'],
  browser: ['studio-contracts', 'system'],
  shell: ['studio-contracts', 'system', 'browser'],
  ...Object.fromEntries(
    concerns.map((concern, floor) => [concern, [...host, 'studio-server', ...concerns.slice(0, floor)]]),
  ),
  'studio-server': host,
  cli: [...host, 'browser', 'studio-server'],
  main: [...host, 'browser', 'shell', ...concerns, 'studio-server', 'cli', 'shared'],
};

const border =
  (...banned) =>
  ([room, rooms]) => ({
    files: [`**/{packages,app}/${room}/**`],
    rules: {
      'no-restricted-imports': [
        'error',
        {
          patterns: [
            {
              group: ['@vantora/**', '**/dev/**', ...banned, ...[room, ...rooms].map((name) => `!@vantora/${name}/**`)],
              message: `${room} may import ${rooms.join(', ') || 'no other room'}, and no raw platform module that has a function of the house.`,
            },
          ],
        },
      ],
    },
  });

/**
 * How concerns are joined and shown, lowest floor first: here, too, one may import those before it. "*.ts" are the files
 * of the room itself, which every concern gets.
 */
const floors = {
  main: [
    '*.ts',
    'server',
    'bridge',
    'quit',
    'shell',
    'flags',
    'usage',
    'account',
    'lint',
    'studio',
    'projects',
    'fonts',
    'history',
    'media',
    'words',
    'footage',
    'agents',
    'pictures',
    'making',
    'brands',
    'exports',
    'sync',
    'sharing',
    'runs',
    'comments',
    'catalogue',
    'styles',
    'podcast',
    'publish',
    'streams',
    'tools',
    'lessons',
    'guide',
    'updates',
    'surfaces',
    'start',
  ],
  renderer: [
    'frame',
    'account',
    'guide',
    'player',
    'updates',
    'studio',
    'media',
    'making',
    'inspirations',
    'runs',
    'composer',
    'comments',
    'pictures',
    'lessons',
    'chat',
    'styles',
    'exports',
    'sync',
    'sharing',
    'stage',
    'timeline',
    'inspector',
    'words',
    'slides',
    'viewer',
    'kits',
    'boards',
    'podcast',
    'publish',
    'streams',
    'home',
    'settings',
    'projectScreen',
  ],
};
/** Inside such a room a path leads only to what stands below; the whole room's rule holds as well. */
function onFloors(room, { rules }) {
  const [level, { patterns }] = rules['no-restricted-imports'];
  const onFloor = (concern, floor, all) => {
    const below = all.slice(0, floor);
    return ['../', '../../', '../../../'].map((up, depth) => ({
      files: [`**/app/${room}/${concern}/${'*/'.repeat(depth)}*`],
      rules: {
        'no-restricted-imports': [
          level,
          {
            patterns: [
              ...patterns,
              {
                group: [
                  `${up}**`,
                  '!**/package.json',
                  ...below.flatMap((name) => [`!${up}${name}`, `!${up}${name}/**`]),
                ],
                message: `${concern} stands on ${below.join(', ') || 'nothing'}. What would have to reach up goes through a joint.`,
              },
            ],
          },
        ],
      },
    }));
  };
  return floors[room].flatMap(onFloor);
}

export default {
  plugins: ['typescript', 'import', 'oxc', 'react', 'unicorn'],
  categories: { correctness: 'error' },
  ignorePatterns: ['node_modules', '.build', 'scripts/fixtures', 'app/resources/clip-camera', '**/*.min.js'],
  rules: {
    'import/no-cycle': ['error', { ignoreTypes: false }],
    'max-lines': ['error', { max: 400 }],
    'no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_', caughtErrorsIgnorePattern: '^_' }],
    'oxc/no-barrel-file': ['error', { threshold: 0 }],
    'typescript/no-explicit-any': 'error',
    'typescript/no-floating-promises': 'error',
    'typescript/switch-exhaustiveness-check': ['error', { considerDefaultExhaustiveForUnions: true }],
    'unicorn/no-thenable': 'off',
    'unicorn/no-useless-spread': 'off', // groups of arguments read better as lists of their own
    'typescript/unbound-method': 'off',
    'typescript/restrict-template-expressions': 'off',
    'typescript/no-redundant-type-constituents': 'off',
    'typescript/no-base-to-string': 'off',
  },
  overrides: [
    ...Object.entries(belowInPages).map(border('node:*')),
    ...Object.entries(belowInNode).map(border('child_process', 'node:child_process')),
    ...onFloors('renderer', border('node:*')(['renderer', belowInPages.renderer])),
    ...onFloors('main', border('child_process', 'node:child_process')(['main', belowInNode.main])),
    {
      files: [`**/{packages,app}/{core,${Object.keys(belowInNode).join()}}/**`],
      rules: {
        'no-restricted-properties': [
          'error',
          { object: 'AbortSignal', property: 'timeout', message: 'Use timeLimit.' },
        ],
      },
    },
    // The one place that starts programs.
    { files: ['packages/system/src/process/**'], rules: { 'no-restricted-imports': 'off' } },
    { files: ['**/vite.config.ts'], rules: { 'no-restricted-imports': 'off' } },
    // Tests may read files and reach for what plays the other side.
    { files: ['**/*.test.ts', '**/*.test.tsx', '**/*.testkit.ts'], rules: { 'no-restricted-imports': 'off' } },
    // Data, not code: tables and texts may be as long as they are.
    { files: ['**/*.data.ts', 'packages/studio-contracts/src/bridge/**'], rules: { 'max-lines': 'off' } },
  ],
};
