import { readPlain } from '@vantora/system/files/readPlain.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { randomUUID } from 'node:crypto';
import { cp, link, mkdir, readdir, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { sideFolder } from '../files/projectFiles.ts';
import { withProjectLock } from '../files/projectLock.ts';

/**
 * One line for each history: every copy of the app that has the project open, on this computer or another, keeps its own
 * and names it here. None takes the name of another one out.
 */
const idFile = `${sideFolder}/history-id`;
const idPattern = /^[\w-]{8,64}$/;
const mostIds = 200;

interface FolderRecord {
  /** Names a folder on its disk for as long as it exists, whatever it is called. */
  ino?: number;
  /** Milliseconds since the epoch. */
  born?: number;
  dir?: Folder;
}

interface Found {
  id: string;
  home: Folder;
}

type Identity = Awaited<ReturnType<typeof identityOf>>;

export async function identityOf(folder: Folder): Promise<{ ino: number; born: number } | undefined> {
  const facts = await unlessMissing(stat(folder));
  return facts && { ino: facts.ino, born: facts.birthtimeMs };
}

const isFolder = (own: Identity, { ino, born }: FolderRecord) => own?.ino === ino && own?.born === born;

async function readHistoryIds(project: Folder): Promise<string[]> {
  const text = (await unlessMissing(readPlain(join(project, idFile)))) ?? '';
  return text
    .split(/\s+/)
    .filter((id) => idPattern.test(id))
    .slice(0, mostIds);
}

/** Nothing where this copy of the app has no such history. One whose record is lost is whoever's that names it. */
async function readRecord(home: Folder): Promise<FolderRecord | undefined> {
  const none = {};
  const record = await readKept(join(home, 'project.json'), none, async () => ({}));
  return record === none ? undefined : record;
}

async function belongsTo(project: Folder, id: string, record: FolderRecord): Promise<boolean> {
  const own = await identityOf(project);
  if (!own) return false;
  if (Number.isInteger(record.ino)) return isFolder(own, record);
  if (!record.dir) return true;
  const named = await identityOf(record.dir);
  return !named || isFolder(own, named) || !(await readHistoryIds(record.dir)).includes(id);
}

/** The folder of this very project's history. A project that was copied by hand names the history of its original. */
export async function findHistory(root: Folder, project: Folder): Promise<Found | undefined> {
  for (const id of await readHistoryIds(project)) {
    const home = join(root, id);
    const record = await readRecord(home);
    if (record && (await belongsTo(project, id, record))) return { id, home };
  }
  return undefined;
}

/** The history of a project that has lost its name: the one of this folder that was written to last. */
async function findUnnamed(root: Folder, project: Folder): Promise<Found | undefined> {
  const own = await identityOf(project);
  const look = async (id: string) => {
    const home = join(root, id);
    const record = await readRecord(home);
    // Not every disk knows when a folder was made, and numbers are given anew.
    const isOwn = record && isFolder(own, record) && (record.born !== 0 || record.dir === project);
    const log = isOwn && (await unlessMissing(stat(join(home, 'log.jsonl'))));
    return log ? [{ id, home, at: log.mtimeMs }] : [];
  };
  const found = (await Promise.all(((await unlessMissing(readdir(root))) ?? []).map(look))).flat();
  return found.toSorted((a, b) => b.at - a.at)[0];
}

/**
 * The history that the project brings along from another disk, or from a safety copy: the folder that it was kept for is no
 * longer where it was.
 */
async function findOrphaned(root: Folder, project: Folder): Promise<Found | undefined> {
  for (const id of await readHistoryIds(project)) {
    const home = join(root, id);
    const record = await readRecord(home);
    if (record?.dir && !isFolder(await identityOf(record.dir), record)) return { id, home };
  }
  return undefined;
}

export async function findOrMakeHistory(root: Folder, project: Folder): Promise<Found> {
  const found = (await findHistory(root, project)) ?? (await findUnnamed(root, project));
  if (found) {
    await keepRecord(found.home, project); // it may have moved
    await nameHistory(project, found.id);
    return found;
  }
  const orphaned = await findOrphaned(root, project);
  return (orphaned && (await copyHome(root, orphaned, project))) ?? makeHistory(root, project);
}

/** The path only tells where the project was last seen. */
const keepRecord = async (home: Folder, project: Folder) =>
  writeKept(join(home, 'project.json'), { ...(await identityOf(project)), dir: project });

/** `replaced`: a name that leads nowhere any more. */
async function nameHistory(project: Folder, id: string, replaced?: string): Promise<void> {
  if ((await readHistoryIds(project)).includes(id)) return;
  await withProjectLock(project, async () => {
    const others = (await readHistoryIds(project)).filter((other) => other !== id && other !== replaced);
    await writeInside(project, idFile, [id, ...others, ''].join('\n'));
  });
}

async function makeHistory(root: Folder, project: Folder): Promise<Found> {
  const id = randomUUID();
  const home = join(root, id);
  // The project names its history last: until then nobody looks for what is being made.
  await keepRecord(home, project);
  await nameHistory(project, id);
  return { id, home };
}

/** Gives a duplicated project its original's past. */
export async function copyHistory(root: Folder, source: Folder, target: Folder): Promise<void> {
  const from = await findHistory(root, source);
  if (from) await copyHome(root, from, target);
}

/** Contents are shared, so this costs no space. Nothing where there is no log yet. */
async function copyHome(root: Folder, from: Found, target: Folder): Promise<Found | undefined> {
  const log = await unlessMissing(readPlain(join(from.home, 'log.jsonl')));
  if (log === undefined) return undefined;
  const id = randomUUID();
  const home = join(root, id);
  try {
    await writeWhole(join(home, 'log.jsonl'), log.slice(0, log.lastIndexOf('\n') + 1));
    for (const folder of ['blobs', 'aside']) await linkFolder(join(from.home, folder), join(home, folder));
    await keepRecord(home, target);
    await nameHistory(target, id, from.id);
    return { id, home };
  } catch (failure) {
    await rm(home, { recursive: true, force: true });
    throw failure;
  }
}

async function linkFolder(from: Folder, to: Folder) {
  await mkdir(to, { recursive: true });
  // `cp` walks; each file is linked instead of copied.
  await cp(from, to, {
    recursive: true,
    async filter(source, target) {
      if ((await stat(source)).isDirectory()) return true;
      await mkdir(dirname(target), { recursive: true });
      // On a disk without hard links it is copied after all.
      return link(source, target).then(
        () => false,
        () => true,
      );
    },
  });
}
