import { isHardCutsPath } from '@vantora/core/facts/blends.ts';
import { foreignFolders } from '@vantora/system/files/foreignFolders.ts';
import { isTemporaryName } from '@vantora/system/files/writeWhole.ts';
import { heldByAnotherProgram, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { BigIntStats } from 'node:fs';
import { lstat, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';

/** The app's own records beside a film. */
export const sideFolder = '.vantora';

/** Neither part of the film nor of its history. */
const leftOutFolders = new Set(
  [...foreignFolders, '.claude', '.codex', '.agents', '.waveform-cache', '.thumbnails'].map((name) =>
    name.toLowerCase(),
  ),
);
export const protectedFolders = [sideFolder, ...leftOutFolders];
const foreignFiles = new Set(['.DS_Store', 'Thumbs.db', 'desktop.ini']);

/** The project's manifest: its name and dates are no content of the film, and going back must not change them. */
const manifests = new Set(['project.json', 'vantora.json', 'meta.json']);

/** Finished films: large, and made anew at any time. */
const rendersFolder = 'renders';

/** Whether files below this path may be changed in the person's name: other programs rely on the rest. */
export function isProtected(path: ProjectPath): boolean {
  // On most disks ".GIT" is the same folder.
  const names = path.toLowerCase().split('/');
  return names.some((name) => protectedFolders.includes(name));
}

export function isListed(path: ProjectPath): boolean {
  const name = path.slice(path.lastIndexOf('/') + 1);
  return !isProtected(path) && !foreignFiles.has(name) && !isTemporaryName(name);
}

/** Whether a file belongs to what the history keeps and brings back. */
export function isRecorded(path: ProjectPath): boolean {
  return isListed(path) && !manifests.has(path) && path.split('/')[0] !== rendersFolder && !isHardCutsPath(path);
}

export interface FileFacts {
  path: ProjectPath;
  size: number;
  modifiedAtMs: number;
  /** Changes with every write to the file; empty where it might not. */
  key: string;
}

/**
 * Disks keep time in ticks. A file that was written a moment ago can be written again within the same tick, so its facts
 * prove nothing yet.
 */
const tickMs = 50;
const coarseTickMs = 2500;

/** Larger files are kept by a second name rather than a copy. */
export const footageBytes = 128 * 1024 * 1024;

function factsOf(path: ProjectPath, { size, mtimeNs, ctimeNs, ino }: BigIntStats): FileFacts {
  const modifiedAtMs = Number(mtimeNs / 1_000_000n);
  const keepsFractions = mtimeNs % 1_000_000_000n !== 0n;
  const settled = Date.now() - modifiedAtMs > (keepsFractions ? tickMs : coarseTickMs);
  // A second name changes the time of the file's record, and would have all footage read again.
  const recordTime = size > footageBytes ? '' : ctimeNs;
  return { path, size: Number(size), modifiedAtMs, key: settled ? `${size}:${mtimeNs}:${recordTime}:${ino}` : '' };
}

/** Nothing for what is no plain file; links are not followed. */
export async function readFacts(project: Folder, path: ProjectPath): Promise<FileFacts | undefined> {
  const facts = await unlessMissing(lstat(join(project, path), { bigint: true }));
  return facts?.isFile() ? factsOf(path, facts) : undefined;
}

/** Only a Mac finds a file by both ways of writing an accent; elsewhere the name must stay as the disk has it. */
const spelled = (path: string) => (process.platform === 'darwin' ? path.normalize('NFC') : path);

/** Nothing, too, for what this user may not read or another program holds. */
export const unlessBarred = <Result>(reading: Promise<Result>) =>
  unlessMissing(reading).catch((failure: unknown) => {
    if (!heldByAnotherProgram(failure)) throw failure;
    return undefined;
  });

/** For showing a film, which a folder that may not be read must not keep away. */
export const listReadable = (project: Folder, takes = isListed) => listFiles(project, takes, () => undefined);

/** Every file of the project, sorted. What may not be looked into fails the list, unless `onBarred` hears of it. */
export async function listFiles(
  project: Folder,
  takes: (path: ProjectPath) => boolean = isListed,
  onBarred?: (path: ProjectPath) => void,
): Promise<FileFacts[]> {
  const found: FileFacts[] = [];
  const unlessLeftOut = <Result>(path: string, reading: Promise<Result>) =>
    unlessMissing(reading).catch((failure: unknown) => {
      if (!path || !onBarred || !heldByAnotherProgram(failure)) throw failure;
      onBarred(spelled(path));
      return undefined;
    });
  const walk = async (folder: string): Promise<void> => {
    const reading = readdir(join(project, folder), { withFileTypes: true });
    const entries = (await unlessLeftOut(folder, reading)) ?? [];
    await Promise.all(
      entries.map(async (entry) => {
        const path = folder ? `${folder}/${entry.name}` : entry.name;
        if (!takes(spelled(path))) return;
        if (entry.isDirectory()) return walk(path);
        const facts = entry.isFile() ? await unlessLeftOut(path, readFacts(project, path)) : undefined;
        if (facts) found.push({ ...facts, path: spelled(path) });
      }),
    );
  };
  await walk('');
  return found.sort((a, b) => (a.path < b.path ? -1 : 1));
}

const leftoverMs = 60_000;

/** Removes what a process that was ended in the middle of a write has left. */
export async function removeLeftovers(project: Folder): Promise<void> {
  for (const { path, modifiedAtMs } of await listReadable(project, (file) => !isProtected(file)))
    if (isTemporaryName(path.slice(path.lastIndexOf('/') + 1)) && Date.now() - modifiedAtMs > leftoverMs)
      await rm(join(project, path), { force: true });
}
