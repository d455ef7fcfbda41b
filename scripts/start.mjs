// `npm start`: installs what is missing, builds what has changed, and opens the app.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { appEnvironment, appOptions } from './appProcess.mjs';
import { installMissing } from './install.mjs';

// Tests start it a hundred times, and have built it before.
const { VANTORA_PAGES: pages, VANTORA_PROGRAMS: programs } = process.env.VANTORA_PROGRAMS ? process.env : await build();

const app = spawn(process.execPath, [...appOptions, join(programs, 'main.mjs'), ...process.argv.slice(2)], {
  stdio: 'inherit',
  env: {
    ...process.env,
    ...appEnvironment,
    VANTORA_PAGES: pages,
    VANTORA_RESOURCES: join(import.meta.dirname, '../app/resources'),
  },
});
// A terminal sends Ctrl+C to the app as well: handed on, it would count twice, which means "end now".
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'])
  process.on(signal, () => {
    if (signal !== 'SIGINT' || !process.stdin.isTTY) app.kill(signal);
  });
app.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 1)));

async function build() {
  installMissing();
  const { buildPages, buildPrograms } = await import('./build.mjs');
  const [VANTORA_PROGRAMS, VANTORA_PAGES] = await Promise.all([buildPrograms(), buildPages()]);
  return { VANTORA_PAGES, VANTORA_PROGRAMS };
}
