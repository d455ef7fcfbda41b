import { isWithin } from '@vantora/system/files/unreadable.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readKeptNow, writeKept } from '@vantora/system/files/keptRecord.ts';
import { createKnownDrives } from '@vantora/system/files/knownDrives.ts';
import { projectsRoot } from '@vantora/system/paths/appFolders.ts';
import { normalize } from '@vantora/system/paths/pathKey.ts';
import { mkdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, isAbsolute, join } from 'node:path';
import { isVantoraProject, namesIn } from './projectFolder.ts';
import { type StorageState, storageSentence, storageState } from './storageState.ts';

interface Choice {
  folder: string;
  /** Where new projects went before. */
  previous: string[];
}

/** The folder for new projects: the launch's, else the person's choice, else the system's usual place. */
export function createProjectsFolder(dataFolder: string, env: NodeJS.ProcessEnv) {
  const file = join(dataFolder, 'projects-folder.json');
  const usual = projectsRoot(env);
  /** Where earlier versions kept projects. A launch with a folder of its own leaves it alone. */
  const old = usual.fixed ? undefined : join(homedir(), 'Vantora');
  let choice: Choice = (usual.fixed ? undefined : readChoice(file)) ?? { folder: usual.folder, previous: [] };

  const drives = createKnownDrives(join(dataFolder, 'drives.json'));
  const isAway = () => drives.isAway(choice.folder, 'projects folder');

  return {
    get path() {
      return choice.folder;
    },
    fixed: usual.fixed,
    /** Only while the person has not chosen: nobody's projects move to a place that they did not know of then. */
    oldFolder: () => (choice.previous.length ? undefined : old),
    previous: () => [...new Set([...choice.previous, ...(old ? [old] : [])])].filter((path) => path !== choice.folder),

    async state(): Promise<StorageState> {
      return (await isAway().catch(() => true)) ? { state: 'missing', freeBytes: null } : storageState(choice.folder);
    },

    /** The folder, once it is sure that its drive is there. */
    async ready(): Promise<string> {
      if (await isAway()) throw new Refusal(storageSentence(choice.folder, 'missing')!);
      return choice.folder;
    },

    async choose(chosen: unknown): Promise<void> {
      if (usual.fixed) throw new Refusal('This copy of Vantora was started with a fixed projects folder.');
      if (typeof chosen !== 'string' || !isAbsolute(chosen)) throw new Refusal('Choose a folder on this computer.');
      const folder = normalize(chosen);
      const isFile = await stat(folder).then(
        (facts) => !facts.isDirectory(),
        () => false,
      );
      if (isFile) throw new Refusal('Choose a folder on this computer.');
      const { state } = await storageState(folder);
      if (state === 'missing' || state === 'readonly') throw new Refusal(storageSentence(folder, state)!);
      if (isWithin(dataFolder, folder)) throw new Refusal('Vantora keeps its own files there. Choose another folder.');
      if (await liesInProject(folder)) throw new Refusal('That folder belongs to a project. Choose one outside it.');
      await mkdir(folder, { recursive: true });
      const previous = [...new Set([choice.folder, ...choice.previous])];
      const next = { folder, previous };
      await drives.choose(folder);
      await writeKept(file, next);
      choice = next;
    },
  };
}

/** A lost choice is no reason not to start: the usual folder takes its place. */
function readChoice(file: string): Choice | undefined {
  const isPath = (value: unknown): value is string => typeof value === 'string' && isAbsolute(value);
  const { folder, previous } = readKeptNow(file, {});
  if (!isPath(folder)) return undefined;
  return { folder, previous: Array.isArray(previous) ? previous.filter(isPath) : [] };
}

async function liesInProject(folder: string): Promise<boolean> {
  if (isVantoraProject(await namesIn(folder).catch(() => []))) return true;
  return dirname(folder) !== folder && liesInProject(dirname(folder));
}
