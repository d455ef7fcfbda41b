import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { randomUUID } from 'node:crypto';
import { cp, link, mkdir, readFile, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { sideFolder } from '../files/projectFiles.ts';

const idFile = `${sideFolder}/history-id`;
const idPattern = /^[\w-]{8,64}$/;

interface FolderRecord {
  /** Names a folder on its disk for as long as it exists, whatever it is called. */
  ino?: number;
  /** Milliseconds since the epoch. */
  born?: number;
  dir?: Folder;
}

export async function identityOf(folder: Folder): Promise<{ ino: number; born: number } | undefined> {
  const facts = await unlessMissing(stat(folder));
  return facts && { ino: facts.ino, born: facts.birthtimeMs };
}

async function readHistoryId(project: Folder): Promise<string | undefined> {
  const id = (await unlessMissing(readFile(join(project, idFile), 'utf8')))?.trim();
  if (id && !idPattern.test(id)) throw new Refusal("This project's history ID cannot be read.");
  return id || undefined;
}

async function belongsTo(project: Folder, id: string, record: FolderRecord): Promise<boolean> {
  const own = await identityOf(project);
  if (!own) return false;
  if (Number.isInteger(record.ino)) return record.ino === own.ino && record.born === own.born;
  if (!record.dir) return true;
  const named = await identityOf(record.dir);
  const isOther = named && (named.ino !== own.ino || named.born !== own.born);
  return !isOther || (await readHistoryId(record.dir).catch(() => undefined)) !== id;
}

/** The folder of this very project's history. A project that was copied by hand names the history of its original. */
export async function findHistory(root: Folder, project: Folder): Promise<{ id: string; home: Folder } | undefined> {
  const id = await readHistoryId(project);
  if (!id) return undefined;
  const home = join(root, id);
  const record = (await readJsonOr(join(home, 'project.json'), undefined)) as FolderRecord | undefined;
  return record && (await belongsTo(project, id, record)) ? { id, home } : undefined;
}

export async function findOrMakeHistory(root: Folder, project: Folder): Promise<{ id: string; home: Folder }> {
  const found = await findHistory(root, project);
  if (!found) return makeHistory(root, project);
  await keepRecord(found.home, project); // it may have moved
  return found;
}

/** The path only tells where the project was last seen. */
const keepRecord = async (home: Folder, project: Folder) =>
  writeJson(join(home, 'project.json'), { ...(await identityOf(project)), dir: project });

async function makeHistory(root: Folder, project: Folder) {
  const id = randomUUID();
  const home = join(root, id);
  // The project names its history last: until then nobody looks for what is being made.
  await keepRecord(home, project);
  await writeInside(project, idFile, `${id}\n`);
  return { id, home };
}

/** Gives a duplicated project its original's past. Contents are shared, so this costs no space. */
export async function copyHistory(root: Folder, source: Folder, target: Folder): Promise<void> {
  const from = await findHistory(root, source);
  const log = from && (await unlessMissing(readFile(join(from.home, 'log.jsonl'), 'utf8')));
  if (!from || log === undefined) return;
  const home = join(root, randomUUID());
  try {
    await writeWhole(join(home, 'log.jsonl'), log.slice(0, log.lastIndexOf('\n') + 1));
    for (const folder of ['blobs', 'aside']) await linkFolder(join(from.home, folder), join(home, folder));
    await keepRecord(home, target);
    await writeInside(target, idFile, `${home.slice(root.length + 1)}\n`);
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
