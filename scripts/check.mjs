// `npm run check`: everything that is held without running the app, side by side. Prints what failed, whole.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { installMissing } from './install.mjs';

installMissing();
const root = join(import.meta.dirname, '..');
const lint = ['oxlint', '-c', 'oxlint.config.mjs'];

/** Only what has changed since the last time is looked at. */
const types = (config) => ['tsc', '-p', config, '--incremental', '--tsBuildInfoFile', `.cache/${config}.tsbuildinfo`];

const checks = [
  { name: 'types of Node code', command: types('tsconfig.node.json') },
  { name: 'types of the pages', command: types('tsconfig.json') },
  { name: 'lint', command: [...lint, '--type-aware', '--deny-warnings'] },
  // A check that cannot fail is none: a file in each of these folders breaks a border, and lint must say so.
  ...['packages', 'app/main', 'app/renderer'].map((folder) => ({
    name: 'lint catches a forbidden import in ' + folder,
    command: [...lint, '--no-ignore', 'scripts/fixtures/' + folder],
    mustFailWith: 'no-restricted-imports',
  })),
  { name: 'joints', command: ['node', 'scripts/checkJoints.mjs', 'app/main'] },
  {
    name: 'a second provider of a joint is caught',
    command: ['node', 'scripts/checkJoints.mjs', 'scripts/fixtures/app/main'],
    mustFailWith: 'has more than one provider',
  },
  { name: 'code that no program reaches', command: ['node', 'scripts/checkReach.mjs'] },
  { name: 'format', command: ['oxfmt', '--check'] },
  { name: 'unused code', command: ['knip', '--include-entry-exports'] },
  { name: 'copies', command: ['jscpd', '.'] },
];

function run({ name, command: [program, ...args], mustFailWith }) {
  return new Promise((resolve) => {
    const begun = Date.now();
    const child = spawn(program === 'node' ? process.execPath : join(root, 'node_modules', '.bin', program), args, {
      cwd: root,
      shell: process.platform === 'win32' && program !== 'node',
    });
    let output = '';
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => (output += text));
    child.on('error', (failure) => (output += failure.message));
    child.on('close', (code) => {
      const good = mustFailWith ? code !== 0 && output.includes(mustFailWith) : code === 0;
      console.log(`${good ? 'ok    ' : 'FAILED'} ${name}, ${((Date.now() - begun) / 1000).toFixed(1)} s`);
      if (!good) console.log(output);
      resolve(good);
    });
  });
}

const results = await Promise.all(checks.map(run));
process.exit(results.every(Boolean) ? 0 : 1);
