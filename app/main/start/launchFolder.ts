import { mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';

/** Where the app was started; that folder may have been deleted meanwhile. */
export function launchFolder(): string {
  try {
    return process.cwd();
  } catch {
    return homedir();
  }
}

/** Paths in these settings count from the folder in which they were typed. */
const paths = [
  'VANTORA_DESKTOP_DATA',
  'VANTORA_PROJECTS_ROOT',
  'VANTORA_PAGES',
  'VANTORA_RESOURCES',
  'VANTORA_QUIT_TRACE',
  'TMPDIR',
  'TEMP',
  'TMP',
];

/**
 * Leaves the folder that the app was started in: a drive that it lies on could not be taken out, and programs that the
 * app starts would look for files there.
 */
export function moveToOwnFolder(dataFolder: string, launchedIn: string, env: NodeJS.ProcessEnv): void {
  for (const name of paths) if (env[name]) env[name] = resolve(launchedIn, env[name]);
  const folder = join(dataFolder, 'Working folder');
  mkdirSync(folder, { recursive: true });
  process.chdir(folder);
}
