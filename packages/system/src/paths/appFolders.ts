import { homedir } from 'node:os';
import { join, resolve } from 'node:path';

/** What the app keeps beside the projects. Several copies can run at once, each with a folder of its own. */
export function dataFolder(env: NodeJS.ProcessEnv = process.env): string {
  return resolve(env.VANTORA_DESKTOP_DATA || defaultDataFolder(env));
}

/** Where new projects go unless the person has chosen another folder. `fixed`: for this launch nobody can. */
export function projectsRoot(env: NodeJS.ProcessEnv = process.env): { folder: string; fixed: boolean } {
  if (env.VANTORA_PROJECTS_ROOT) return { folder: resolve(env.VANTORA_PROJECTS_ROOT), fixed: true };
  return { folder: join(videosFolder(), 'Vantora'), fixed: false };
}

export const videosFolder = (): string => join(homedir(), process.platform === 'darwin' ? 'Movies' : 'Videos');

function defaultDataFolder({ APPDATA, XDG_CONFIG_HOME }: NodeJS.ProcessEnv) {
  if (process.platform === 'win32') return join(APPDATA ?? join(homedir(), 'AppData', 'Roaming'), 'Vantora');
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'Vantora');
  return join(XDG_CONFIG_HOME || join(homedir(), '.config'), 'vantora');
}
