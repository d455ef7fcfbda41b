// `npm test`: installs what is missing and runs all tests, those in the real app too. Arguments go to the test runner.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { installMissing } from './install.mjs';

installMissing({ forTests: true });
const { buildPages, buildPrograms } = await import('./build.mjs');
const [programs, pages] = await Promise.all([buildPrograms(), buildPages()]);

const runner = join(import.meta.dirname, '..', 'node_modules', 'vitest', 'vitest.mjs');
const { status } = spawnSync(process.execPath, [runner, 'run', ...process.argv.slice(2)], {
  stdio: 'inherit',
  env: { ...process.env, VANTORA_PROGRAMS: programs, VANTORA_PAGES: pages },
});
process.exit(status ?? 1);
