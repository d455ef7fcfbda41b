import { dataFolder } from '@vantora/system/paths/appFolders.ts';
import { existsSync, mkdirSync } from 'node:fs';
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

export interface AppPaths {
  /** All that the app keeps beside the projects. */
  data: string;
  /** The built pages. */
  pages: string;
  /** Films, skills and other contents that ship beside the code. */
  resources: string;
}

export function findPaths(env: NodeJS.ProcessEnv): AppPaths {
  const data = dataFolder(env);
  // It holds keys and the person's chats: for nobody else on this computer.
  mkdirSync(data, { recursive: true, mode: 0o700 });
  const beside = (name: string) => fileURLToPath(new URL(name, import.meta.url));
  return {
    data,
    pages: resolve(env.VANTORA_PAGES || beside('pages')),
    resources: resolve(env.VANTORA_RESOURCES || beside('resources')),
  };
}
