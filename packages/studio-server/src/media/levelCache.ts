import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { createHash } from 'node:crypto';
import { lstat, mkdir, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { FileFacts } from '../files/fileFacts.ts';

const folder = '.waveform-cache';
const mostFiles = 500;
const mostBytes = 200 * 1024 * 1024;

/** A changed sound has other facts, and so another entry. */
export function levelEntry(kind: 'waveform' | 'peaks', { path, size, modifiedAtMs }: FileFacts): ProjectPath {
  const name = createHash('sha256')
    .update(JSON.stringify([path, size, modifiedAtMs]))
    .digest('hex')
    .slice(0, 32);
  return `${folder}/${kind}-${name}.json`;
}

export async function readLevels(project: Folder, entry: ProjectPath): Promise<unknown> {
  try {
    return JSON.parse((await readInside(project, entry)).toString('utf8'));
  } catch {
    return undefined;
  }
}

/** Never through a link. What cannot be kept is decoded again. */
export async function keepLevels(project: Folder, entry: ProjectPath, levels: unknown): Promise<void> {
  // Only the folder itself: a project that has gone meanwhile must not come back. The write tells of any failure.
  await mkdir(join(project, folder), 0o700).catch(() => {});
  await writeInside(project, entry, JSON.stringify(levels));
  const names = (await readdir(join(project, folder))).filter((name) => name.endsWith('.json'));
  const files = await Promise.all(
    names.map(async (name) => {
      const path = join(project, folder, name);
      const { size, mtimeMs } = await lstat(path);
      return { path, size, mtimeMs };
    }),
  );
  let count = files.length;
  let bytes = files.reduce((sum, { size }) => sum + size, 0);
  for (const { path, size } of files.toSorted((a, b) => a.mtimeMs - b.mtimeMs)) {
    if (count <= mostFiles && bytes <= mostBytes) return;
    await rm(path, { force: true });
    count--;
    bytes -= size;
  }
}
