// `npm run bench [words]`: what a person waits for, each beside a reference. Words choose rows by the names of their files.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { installMissing } from './install.mjs';

installMissing({ forTests: true });
const { buildPages, buildPrograms } = await import('./build.mjs');
const [programs, pages] = await Promise.all([buildPrograms(), buildPages()]);

const { status } = spawnSync(
  process.execPath,
  ['--import', 'tsx', join(import.meta.dirname, '../bench/run.ts'), ...process.argv.slice(2)],
  { stdio: 'inherit', env: { ...process.env, VANTORA_PROGRAMS: programs, VANTORA_PAGES: pages } },
);
process.exit(status ?? 1);
