import { storageSentence, storageState } from '@vantora/agent-runtime/projects/storageState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { projectsRoot } from '@vantora/system/paths/appFolders.ts';
import { normalize } from '@vantora/system/paths/pathKey.ts';
import { readFileSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';

/** The folder for new projects: the launch's, else the person's choice, else the system's usual place. */
export function createProjectsFolder(dataFolder: string, env: NodeJS.ProcessEnv) {
  const file = join(dataFolder, 'projects-folder.json');
  const usual = projectsRoot(env);
  let folder = usual.fixed ? usual.folder : (readChoice(file) ?? usual.folder);

  return {
    get path() {
      return folder;
    },
    fixed: usual.fixed,

    async choose(chosen: unknown): Promise<void> {
      if (usual.fixed) throw new Refusal('This copy of Vantora was started with a fixed projects folder.');
      if (typeof chosen !== 'string' || !isAbsolute(chosen)) throw new Refusal('Choose a folder on this computer.');
      const path = normalize(chosen);
      const { state } = await storageState(path);
      if (state === 'missing' || state === 'readonly') throw new Refusal(storageSentence(path, state)!);
      await mkdir(path, { recursive: true });
      await writeJson(file, { folder: path });
      folder = path;
    },
  };
}

/** A lost choice is no reason not to start: the usual folder takes its place. */
function readChoice(file: string): string | undefined {
  try {
    const { folder } = JSON.parse(readFileSync(file, 'utf8')) as { folder?: unknown };
    return typeof folder === 'string' && isAbsolute(folder) ? folder : undefined;
  } catch {
    return undefined;
  }
}
