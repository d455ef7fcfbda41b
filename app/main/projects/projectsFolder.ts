import { type StorageState, storageSentence, storageState } from '@vantora/agent-runtime/projects/storageState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { projectsRoot } from '@vantora/system/paths/appFolders.ts';
import { normalize } from '@vantora/system/paths/pathKey.ts';
import { readFileSync } from 'node:fs';
import { mkdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, isAbsolute, join, parse } from 'node:path';

/** The folder for new projects: the launch's, else the person's choice, else the system's usual place. */
export function createProjectsFolder(dataFolder: string, env: NodeJS.ProcessEnv) {
  const file = join(dataFolder, 'projects-folder.json');
  const usual = projectsRoot(env);
  let { folder, onDrive }: Choice = (usual.fixed ? undefined : readChoice(file)) ?? { folder: usual.folder };

  /** A drive that is away can leave its empty folder behind: what is saved there is lost from sight when it is back. */
  async function state(): Promise<StorageState> {
    if (onDrive && (await liesOnSystemDisk(folder))) return { state: 'missing', freeBytes: null };
    return storageState(folder);
  }

  return {
    get path() {
      return folder;
    },
    fixed: usual.fixed,
    state,

    /** The folder, once it is sure that projects can be saved there. */
    async ready(): Promise<string> {
      if (onDrive && (await state()).state === 'missing') throw new Refusal(storageSentence(folder, 'missing')!);
      return folder;
    },

    async choose(chosen: unknown): Promise<void> {
      if (usual.fixed) throw new Refusal('This copy of Vantora was started with a fixed projects folder.');
      if (typeof chosen !== 'string' || !isAbsolute(chosen)) throw new Refusal('Choose a folder on this computer.');
      const path = normalize(chosen);
      const { state } = await storageState(path);
      if (state === 'missing' || state === 'readonly') throw new Refusal(storageSentence(path, state)!);
      await mkdir(path, { recursive: true });
      const choice = { folder: path, onDrive: !(await liesOnSystemDisk(path)) };
      await writeJson(file, choice);
      ({ folder, onDrive } = choice);
    },
  };
}

interface Choice {
  folder: string;
  /** It lies on another disk than the system's, which can be away. */
  onDrive?: boolean;
}

/** A lost choice is no reason not to start: the usual folder takes its place. */
function readChoice(file: string): Choice | undefined {
  try {
    const { folder, onDrive } = JSON.parse(readFileSync(file, 'utf8')) as Record<string, unknown>;
    return typeof folder === 'string' && isAbsolute(folder) ? { folder, onDrive: onDrive === true } : undefined;
  } catch {
    return undefined;
  }
}

async function liesOnSystemDisk(path: string): Promise<boolean> {
  const { dev } = await stat(parse(homedir()).root);
  for (let folder = path; ; folder = dirname(folder)) {
    const facts = await unlessMissing(stat(folder));
    if (facts || folder === dirname(folder)) return facts?.dev === dev;
  }
}
