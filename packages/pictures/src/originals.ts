/*
 * Switches pages between an original picture and its changed copy, each time as one change of the
 * project's history. Both functions take the page from the given file or search for the one that
 * holds the element, work out new markup and hand it to writeTogether; an answer that isn't ok
 * becomes a Refusal. One goes through all HTML pages and counts what it updated, the other
 * rewrites a single page.
 */
import {
  cleanedStateOf,
  restoreOriginalMarkup,
  showCleanedEverywhere,
} from '@vantora/core/source/derived/changedInPlace.ts';
import type { PictureElement } from '@vantora/studio-contracts/media/pictureSelection.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { listPaths } from '@vantora/studio-server/files/projectFiles.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { writeTogether } from '@vantora/studio-server/files/writeTogether.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { pageWith, placeOf } from './placeResult.ts';

type Writes = Pick<ProjectWrites, 'change'>;

const meanwhile = 'The film changed at the same moment. Try again.';

/** All pages that show the same original show the cleaned picture, or none does. */
export async function useEverywhere(writes: Writes, project: Folder, { file, vnaId }: PictureElement) {
  const label = 'Used the cleaned picture everywhere';
  const { result, step } = await writes.change(project, { label }, [], async () => {
    // One listing serves the search for the page and the lookups that placeOf offers, so all pages
    // are judged by the same set of files.
    const files = new Set(await listPaths(project));
    const read = async (path: string) => (await readInside(project, path)).toString('utf8');
    const page = file ?? (await pageWith(project, files, { vnaId }));
    // The picked element settles which cleaned picture is meant; the loop then applies that one
    // state to each page, the picked one included.
    const cleaned = cleanedStateOf(await read(page), placeOf(page, files), vnaId);
    if (!cleaned) throw new Refusal("This picture hasn't had anything removed.");
    let updated = 0;
    // Changes are gathered first and handed over in a single call, so a page that can't be read
    // stops the work before any is written.
    const changes = [];
    for (const path of files) {
      if (!path.endsWith('.html')) continue;
      const before = await read(path);
      const after = showCleanedEverywhere(before, placeOf(path, files), cleaned);
      updated += after.updated;
      if (after.updated > 0) changes.push({ path, before, after: after.html });
    }
    if (!(await writeTogether(project, changes)).ok) throw new Refusal(meanwhile);
    return { result: updated, paths: changes.map(({ path }) => path) };
  });
  // Without a step the id is an empty string, so a caller has to check it before using it as an
  // entry.
  return { updated: result, historyEntryId: step?.id ?? '' };
}

/** For pictures, and for clips that show a changed copy. */
export async function restoreOriginal(writes: Writes, project: Folder, { file, vnaId }: PictureElement) {
  const { step } = await writes.change(project, { label: 'Put the original picture back' }, [], async () => {
    const page = file ?? (await pageWith(project, await listPaths(project), { vnaId }));
    const before = (await readInside(project, page)).toString('utf8');
    const after = restoreOriginalMarkup(before, vnaId);
    // Compared with undefined, not by truthiness: only a missing result means there was nothing to
    // put back.
    if (after === undefined) throw new Refusal('This picture is already the original.');
    if (!(await writeTogether(project, [{ path: page, before, after }])).ok) throw new Refusal(meanwhile);
    return { result: undefined, paths: [page] };
  });
  return { historyEntryId: step?.id ?? '' };
}
