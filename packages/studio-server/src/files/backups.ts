import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { createHash } from 'node:crypto';
import { constants, copyFile, link, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { hashFile } from './hashing.ts';
import { readFacts, sideFolder } from './projectFiles.ts';

const backupFolder = `${sideFolder}/backup`;
const keptPerFile = 20;
const longestName = 200;

function prefixesOf(path: ProjectPath): { chosen: string; all: string[] } {
  const plain = Buffer.from(path).toString('base64url');
  const digest = `sha256~${createHash('sha256').update(path).digest('hex')}`;
  return { chosen: plain.length <= longestName ? plain : digest, all: [plain, digest] };
}

/**
 * Keeps a file as it is before it is replaced or deleted; answers the copy's path, or null when there is no file. The
 * copy is a second name for the old file, since whoever writes whole files makes a new one: it costs no time.
 */
export async function backupBeforeChange(
  project: Folder,
  path: ProjectPath,
  keepPerFile = keptPerFile,
): Promise<ProjectPath | null> {
  const file = join(project, path);
  const facts = await readFacts(project, path);
  if (!facts) return null;
  const { chosen, all } = prefixesOf(path);
  const names = ((await unlessMissing(readdir(join(project, backupFolder)))) ?? [])
    .filter((name) => all.includes(name.slice(0, name.lastIndexOf('.'))))
    .toSorted((a, b) => (a.slice(a.lastIndexOf('.')) < b.slice(b.lastIndexOf('.')) ? -1 : 1));
  const newest = names.at(-1);
  if (newest && (await holdsTheSame(project, `${backupFolder}/${newest}`, file, facts.size)))
    return `${backupFolder}/${newest}`;

  // Times of equal length sort by age; the counter tells two within a millisecond apart.
  const turn = String(names.length % 1000).padStart(3, '0');
  const backup = `${backupFolder}/${chosen}.${Date.now()}-${turn}`;
  const target = join(await mkdirInside(project, backupFolder), backup.slice(backupFolder.length + 1));
  await link(file, target).catch((failure: unknown) => {
    if (codeOf(failure) === 'ENOENT' || codeOf(failure) === 'EEXIST') throw failure;
    return copyFile(file, target, constants.COPYFILE_EXCL);
  });
  for (const name of names.slice(0, Math.max(0, names.length + 1 - keepPerFile)))
    await rm(join(project, backupFolder, name), { force: true });
  return backup;
}

async function holdsTheSame(project: Folder, backup: ProjectPath, file: string, size: number) {
  const kept = await readFacts(project, backup);
  return kept?.size === size && (await hashFile(join(project, backup), size)) === (await hashFile(file, size));
}
