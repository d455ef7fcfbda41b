import type { SessionPath } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { foreignFolders } from '@vantora/system/files/foreignFolders.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { lstat, readdir, realpath, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { byName, kindOfRecording } from './sessionLayout.ts';

/** A disk's own, which nobody may read: the person may choose a whole disk. */
const diskFolders = new Set(['lost+found', 'System Volume Information']);

/** The recordings of a session's folder, by name. `only`: those of its files that are named here. */
export async function listRecordings(root: Folder, only?: unknown, signal?: AbortSignal): Promise<SessionPath[]> {
  if (only !== undefined) return listNamed(root, Array.isArray(only) ? only : []);
  const found: SessionPath[] = [];
  /** `above`: the true folders on the way here, which a link may lead back to. */
  const walk = async (folder: SessionPath, above: readonly string[]): Promise<void> => {
    signal?.throwIfAborted();
    const here = await realpath(join(root, folder));
    if (above.includes(here)) return;
    for (const name of await readdir(here)) {
      if (name.startsWith('.') || foreignFolders.has(name) || diskFolders.has(name)) continue;
      const rel = folder ? `${folder}/${name}` : name;
      const facts = await unlessMissing(stat(join(root, rel))).catch((failure: unknown) => {
        if (codeOf(failure) !== 'ELOOP') throw failure; // a link to itself leads nowhere
      });
      if (facts?.isDirectory()) await walk(rel, [...above, here]);
      else if (facts?.isFile() && kindOfRecording(rel)) found.push(rel);
    }
  };
  await walk('', []);
  return found.toSorted(byName);
}

async function listNamed(root: Folder, names: readonly unknown[]): Promise<SessionPath[]> {
  const plain = names.filter((name) => typeof name === 'string' && /^[^./\\][^/\\]*$/.test(name)) as string[];
  const files = [];
  for (const name of new Set(plain))
    if (kindOfRecording(name) && (await unlessMissing(lstat(join(root, name))))?.isFile()) files.push(name);
  return files.toSorted(byName);
}
