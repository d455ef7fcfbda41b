import { copyProjectFolder } from '@vantora/projects/copyProject.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside, removeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import { workFolder } from '../projectPaths.ts';

/** What a copy of a project needs to be a version of it. `format`: what other formats have left is taken out. */
export async function fillVersion(
  from: Folder,
  version: Folder,
  format: string | undefined,
  formats: () => Promise<string[]>,
): Promise<void> {
  // What was worked out of the recording holds for all its versions.
  const known = await unlessMissing(lstat(join(from, workFolder)));
  if (known) await copyProjectFolder(join(from, workFolder), join(version, workFolder));
  if (format === undefined) return;
  const page = String(await readInside(version, FILM_PAGE));
  for (const other of await formats())
    if (other !== format && !page.includes(`${other}/`)) await removeInside(version, other);
}
