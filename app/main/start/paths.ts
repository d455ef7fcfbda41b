import { mkdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

export interface AppPaths {
  /** All that the app keeps beside the projects. */
  data: string;
  /** The built pages. */
  pages: string;
}

function defaultDataFolder({ APPDATA, XDG_CONFIG_HOME }: NodeJS.ProcessEnv): string {
  if (process.platform === 'win32') return join(APPDATA ?? join(homedir(), 'AppData', 'Roaming'), 'Vantora');
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support', 'Vantora');
  return join(XDG_CONFIG_HOME || join(homedir(), '.config'), 'vantora');
}

export function findPaths(env: NodeJS.ProcessEnv): AppPaths {
  const data = resolve(env.VANTORA_DESKTOP_DATA || defaultDataFolder(env));
  // It holds keys and the person's chats: for nobody else on this computer.
  mkdirSync(data, { recursive: true, mode: 0o700 });
  return { data, pages: resolve(env.VANTORA_PAGES || fileURLToPath(new URL('pages', import.meta.url))) };
}
