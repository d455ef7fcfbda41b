/*
 * Records which media file stands in for a missing one, and looks for files that could.
 * `setRelink` checks both paths and updates the project's record under a lock; `goneCandidates`
 * combines that record with a walk through the project and the export's metadata to say why a file
 * is gone. Paths are relative to the project and use forward slashes.
 */
import { isMedia, kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { readMeta } from './exportMeta.ts';

const record = '.vantora/relinks.json';
const deepest = 12;
const mostEntries = 20_000;

/** Where the person says that a missing file is now; "" for one that is gone for good. */
export type Relinks = Record<ProjectPath, ProjectPath>;

/**
 * Drops entries whose value is no string. A failed read is passed on, so `setRelink` stops before
 * it would write over a record it could not read.
 */
async function knownRelinks(project: Folder): Promise<Relinks> {
  const read = await readKept(join(project, record), {});
  return Object.fromEntries(Object.entries(read).filter(([, to]) => typeof to === 'string')) as Relinks;
}

/** Where they cannot be read, the film is taken as it is. */
export const readRelinks = (project: Folder): Promise<Relinks> => knownRelinks(project).catch(() => ({}));

/** `to`: null when the person removed the file for good. */
export async function setRelink(project: Folder, from: ProjectPath, to: ProjectPath | null): Promise<void> {
  const isThere = to === null || (await hasMedia(project, to));
  if (!isMedia(from) || !isThere || !(await insideProject(project, from).catch(() => undefined)))
    throw new Refusal('That file is not in this project.');
  // The record is read inside the lock, so that of two changes at once neither loses the other's
  // entry.
  await withFileLock(join(project, record), async () => {
    await writeKept(join(project, record), { ...(await knownRelinks(project)), [from]: to ?? '' });
  });
}

export async function hasMedia(project: Folder, path: ProjectPath): Promise<boolean> {
  if (!isMedia(path)) return false;
  const file = await insideProject(project, path).catch(() => undefined);
  return (
    file !== undefined &&
    (await stat(file).then(
      (facts) => facts.isFile(),
      () => false,
    ))
  );
}

export interface GoneCandidates {
  why: 'absent' | 'exported' | 'moved';
  /** Files of the missing one's name. */
  same: ProjectPath[];
  videos: ProjectPath[];
  removed: boolean;
}

/** What may stand in for a missing file. */
export async function goneCandidates(project: Folder, path: ProjectPath): Promise<GoneCandidates> {
  const name = nameOf(path);
  const files = (await mediaIn(project)).toSorted();
  const same = files.filter((file) => file !== path && nameOf(file) === name);
  // "renders/ferry.mp4" gives "ferry"; a file in a folder below `renders` gives nothing. If that
  // export has metadata, "exported" wins over "moved", even where files of the same name exist.
  const render = /^renders\/([^/]+)\.\w+$/.exec(path)?.[1];
  const isExport = render !== undefined && (await readMeta(project, render)) !== undefined;
  return {
    why: isExport ? 'exported' : same.length > 0 ? 'moved' : 'absent',
    same,
    videos: files.filter((file) => kindOf(file) === 'video'),
    removed: (await readRelinks(project))[path] === '',
  };
}

const nameOf = (path: ProjectPath) => path.slice(path.lastIndexOf('/') + 1);

async function mediaIn(project: Folder): Promise<ProjectPath[]> {
  const found: ProjectPath[] = [];
  let seen = 0;
  const walk = async (folder: string, depth: number): Promise<void> => {
    // A folder that cannot be read counts as empty, and the search goes on.
    const entries = await readdir(join(project, folder), { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      // Hidden entries count towards the limit too. Past 20,000 the rest is passed over, and what
      // was found so far is the answer.
      if (++seen > mostEntries || entry.name.startsWith('.')) continue;
      const path = folder ? `${folder}/${entry.name}` : entry.name;
      // Symbolic links are neither file nor directory here, so they are not listed or followed,
      // and cannot lead the walk in circles.
      if (entry.isFile() && isMedia(path)) found.push(path);
      // `renders` is left out at the top of the project alone, `node_modules` at every depth.
      const isOwn = entry.name === 'node_modules' || path === 'renders';
      if (entry.isDirectory() && !isOwn && depth < deepest) await walk(path, depth + 1);
    }
  };
  await walk('', 0);
  return found;
}
