/*
 * Clears the picture folders whose poster was captured from a refusal, in one pass per root. A
 * marker file ends a finished pass, and later calls return as soon as they find it. A failure of
 * the file system becomes a warning, and the ids dropped until then are still returned.
 */
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { isRefusalPage } from '@vantora/studio-server/captures/plainPictures.ts';
import { mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { POSTER_FILE } from './posterRecord.ts';

const marker = '.refusal-posters-swept';

/** Once for each folder of stills: removes the pictures of projects whose poster shows a refusal. Answers their ids. */
export async function dropRefusalPosters(root: string, warn: (line: string) => void): Promise<string[]> {
  const dropped: string[] = [];
  try {
    if (await unlessMissing(stat(join(root, marker)))) return dropped;
    await mkdir(root, { recursive: true });
    for (const id of await readdir(root)) {
      // A folder without a poster, or a stray file, fails this read and counts as no refusal, so
      // it stays.
      const isRefusal = await readFile(join(root, id, POSTER_FILE))
        .then(isRefusalPage)
        .catch(() => false);
      if (!isRefusal) continue;
      await rm(join(root, id), { recursive: true, force: true });
      dropped.push(id);
    }
    // Written last: a pass that broke off leaves no marker, so the next call starts over.
    await writeFile(join(root, marker), '');
  } catch (failure) {
    if (codeOf(failure) === undefined) throw failure;
    warn(`[stills] refusal-poster sweep stopped: ${(failure as Error).message}`);
  }
  return dropped;
}
