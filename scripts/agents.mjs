// `npm run agents [names]`: the real coding agents, each with a scripted model, through the real app. They are installed
// outside the project, into a cache folder of the person's system: some 400 MB each, once.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { installMissing } from './install.mjs';

installMissing({ forTests: true });
const { buildPages, buildPrograms } = await import('./build.mjs');
const [programs, pages] = await Promise.all([buildPrograms(), buildPages()]);

const { status } = spawnSync(
  process.execPath,
  ['--import', 'tsx', join(import.meta.dirname, '../dev/model/tryAgents.ts'), ...process.argv.slice(2)],
  { stdio: 'inherit', env: { ...process.env, VANTORA_PROGRAMS: programs, VANTORA_PAGES: pages } },
);
process.exit(status ?? 1);
