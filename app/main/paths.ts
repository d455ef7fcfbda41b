import { Refusal } from '@vantora/studio-contracts/refusal.ts';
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
  /** An installed copy: no setting of a developer or a test counts. The installer puts the mark beside the program. */
  packaged?: boolean;
}

export function findPaths(env: NodeJS.ProcessEnv): AppPaths {
  const data = dataFolder(env);
  // It holds keys and the person's chats: for nobody else on this computer.
  try {
    mkdirSync(data, { recursive: true, mode: 0o700 });
  } catch (cause) {
    throw new Refusal(`Its folder ${data} cannot be made.`, { cause });
  }
  const beside = (name: string) => fileURLToPath(new URL(name, import.meta.url));
  const packaged = existsSync(beside('packaged'));
  const given = packaged ? {} : env;
  return {
    data,
    packaged,
    pages: resolve(given.VANTORA_PAGES || beside('pages')),
    resources: resolve(given.VANTORA_RESOURCES || beside('resources')),
  };
}
