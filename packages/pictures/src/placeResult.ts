import type { PagePlace } from '@vantora/core/source/derived/derivedNames.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { appendMediaRecords } from '@vantora/media/mediaManifest.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { MediaRecord } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { placeFree } from '@vantora/studio-server/files/placeFree.ts';
import { listPaths } from '@vantora/studio-server/files/projectFiles.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { writeTogether } from '@vantora/studio-server/files/writeTogether.ts';
import { readInside, removeInside } from '@vantora/system/files/insideProject.ts';

export interface Shown {
  html: string;
  vnaId?: string | undefined;
  elementId: string;
}

export interface Made<Change extends Shown> {
  label: string;
  /** Steps of one act come back together. */
  together?: string | undefined;
  /** On the project's disk. */
  file: string;
  wanted: ProjectPath;
  /** The element that is to show it, and its page, where that is known. */
  target?: { element: PatchTarget; page?: ProjectPath | undefined } | undefined;
  show: (html: string, place: PagePlace, path: ProjectPath) => Change;
  record: (path: ProjectPath, shown: (Change & { page: ProjectPath }) | undefined) => Omit<MediaRecord, 'id'>;
}

/**
 * A file that was made from one of the project's, the page that shows it and its line in the media list: one step of the
 * history. The page is read and written in one turn, so an edit that was made meanwhile stays.
 */
export async function placeResult<Change extends Shown>(
  writes: Pick<ProjectWrites, 'change'>,
  project: Folder,
  { file, label, record, show, target, together, wanted }: Made<Change>,
) {
  let placed: ProjectPath | undefined;
  try {
    const { result, step } = await writes.change(project, { label, ...oneStep(together) }, [], async () => {
      const path = (placed = await placeFree(project, wanted, file));
      if (path === undefined) throw new Refusal(`There are too many files named ${wanted}. Rename some of them.`);
      const shown = target && (await showOnPage(path, target));
      await appendMediaRecords(project, async () => [record(path, shown)]);
      const files = [path, ...(shown ? [shown.page] : []), '.media/manifest.jsonl'];
      const element = shown && { elementId: shown.elementId, ...(shown.vnaId !== undefined && { vnaId: shown.vnaId }) };
      return { result: { files, ...element }, paths: files };
    });
    return { ...result, historyEntryId: step?.id ?? '' };
  } catch (failure) {
    if (placed !== undefined) await removeInside(project, placed);
    throw failure;
  }

  async function showOnPage(path: ProjectPath, { element, page: known }: NonNullable<Made<Change>['target']>) {
    const files = new Set(await listPaths(project));
    const page = known ?? (await pageWith(project, files, element));
    const before = (await readInside(project, page)).toString('utf8');
    const after = show(before, placeOf(page, files), path);
    const written = await writeTogether(project, [{ path: page, before, after: after.html }]);
    if (!written.ok) throw new Refusal('The film changed at the same moment. Try again.');
    return { ...after, page };
  }
}

const oneStep = (key: string | undefined) => (key === undefined ? {} : { coalesceKey: key, coalesceMs: null });

export const placeOf = (page: ProjectPath, files: ReadonlySet<ProjectPath>): PagePlace => ({
  folder: page.slice(0, Math.max(0, page.lastIndexOf('/'))),
  has: (path) => files.has(path),
});

/** The page that holds the element. Most pages are passed by without being taken apart. */
export async function pageWith(
  project: Folder,
  files: Iterable<ProjectPath>,
  target: PatchTarget,
): Promise<ProjectPath> {
  for (const path of files) {
    if (!path.endsWith('.html')) continue;
    const html = (await readInside(project, path)).toString('utf8');
    if (target.vnaId !== undefined && !html.includes(target.vnaId)) continue;
    if (openSource(html).find(target)) return path;
  }
  throw new Refusal('The film does not show this any more.');
}
