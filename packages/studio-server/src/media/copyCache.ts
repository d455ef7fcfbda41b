import { PROXY_CACHE_BYTES } from '@vantora/core/limits.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { openInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { isTemporaryName } from '@vantora/system/files/writeWhole.ts';
import { createHash } from 'node:crypto';
import { lstat, readdir, rm, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { readFacts, sideFolder } from '../files/projectFiles.ts';

export const copiesFolder = `${sideFolder}/playable`;

const idleMs = 30 * 86_400_000;
/** Until then somebody may be at it, or go on with it. */
const unfinishedMs = 86_400_000;
const sweepEveryMs = 60_000;
const sampleBytes = 16 * 1024;

const sweptAt = new Map<Folder, number>();

/** The same for a film under any name, so that neither a rename nor a duplicate has it converted again. */
export async function copyPathOf(project: Folder, source: ProjectPath, how: unknown, ending: string) {
  const file = await openInside(project, source);
  try {
    const { size, mtimeMs } = await file.stat();
    const { buffer } = await file.read(Buffer.alloc(sampleBytes), 0, sampleBytes, Math.floor(size / 2));
    const name = createHash('sha256')
      .update(JSON.stringify([size, Math.floor(mtimeMs), how]))
      .update(buffer);
    return `${copiesFolder}/${name.digest('hex').slice(0, 32)}.${ending}`;
  } finally {
    await file.close();
  }
}

/** Whether the copy is there. Its age counts from now on. */
export async function useCopy(project: Folder, copy: ProjectPath): Promise<boolean> {
  if (!(await readFacts(project, copy))) return false;
  const now = new Date();
  await utimes(join(project, copy), now, now).catch(() => undefined); // a project that cannot be written still plays
  return true;
}

/** How far the copies are that are being made, as a text that changes while anybody gets on with one. */
export async function unfinishedWork(project: Folder): Promise<string> {
  const folder = join(project, copiesFolder);
  const names = (await readdir(folder, { recursive: true })).filter((name) => !name.endsWith('.lock')).toSorted();
  const sizes = names.map(async (name) => `${name} ${(await unlessMissing(lstat(join(folder, name))))?.size}`);
  return (await Promise.all(sizes)).join('\n');
}

/** What was not used for long goes, and the oldest when all of it takes too much room. `kept` is about to be served. */
export async function sweepCopies(
  project: Folder,
  kept: ProjectPath,
  { now = Date.now(), maxBytes = PROXY_CACHE_BYTES } = {},
): Promise<void> {
  if (now - (sweptAt.get(project) ?? -Infinity) < sweepEveryMs) return;
  sweptAt.set(project, now);
  for (const folder of [sideFolder, copiesFolder])
    if (!(await unlessMissing(lstat(join(project, folder))))?.isDirectory()) return;

  const files = await Promise.all(
    (await readdir(join(project, copiesFolder))).map(async (name) => {
      const path = `${copiesFolder}/${name}`;
      const facts = await unlessMissing(lstat(join(project, path)));
      const isUnfinished = isTemporaryName(name) || /\.(?:lock|pieces)$/.test(name);
      return { path, isUnfinished, size: isUnfinished ? 0 : (facts?.size ?? 0), usedAt: facts?.mtimeMs ?? now };
    }),
  );
  let bytes = files.reduce((sum, { size }) => sum + size, 0);
  for (const { path, isUnfinished, size, usedAt } of files.toSorted((a, b) => a.usedAt - b.usedAt)) {
    const goes = isUnfinished ? now - usedAt >= unfinishedMs : bytes > maxBytes || now - usedAt >= idleMs;
    if (!goes || path === kept) continue;
    await rm(join(project, path), { recursive: true, force: true });
    bytes -= size;
  }
}
