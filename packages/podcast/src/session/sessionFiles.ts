import type { SessionPath } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { lstat, readdir, realpath, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { byName, kindOfRecording } from './sessionLayout.ts';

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
      if (name.startsWith('.')) continue;
      const rel = folder ? `${folder}/${name}` : name;
      const facts = await unlessMissing(stat(join(root, rel)));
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
