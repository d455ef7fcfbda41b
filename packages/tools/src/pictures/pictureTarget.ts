/*
 * Turns the name an agent gives into a media file of the project, plus the element that shows it
 * when the name meant one. The project's paths are tried first, then the name as an id, then as a
 * selector. The first match decides: if it is no picture or video, the search ends in a Refusal
 * and tries nothing further.
 */
import { fileShown } from '@vantora/core/source/derived/derivedNames.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { pageWith, placeOf } from '@vantora/pictures/placeResult.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { listPaths } from '@vantora/studio-server/files/projectFiles.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';

/** What an agent names: a file, or an element of the film that shows one. */
export interface PictureTarget {
  asset: ProjectPath;
  element?: { vnaId?: string; selector?: string; page: ProjectPath };
}

export async function findTarget(project: Folder, name: string): Promise<PictureTarget> {
  const paths = await listPaths(project);
  const isMedia = (path: ProjectPath) => ['image', 'video'].includes(kindOf(path) ?? '');
  if (paths.includes(name)) {
    if (isMedia(name)) return { asset: name };
    throw new Refusal(`${name} is neither a picture nor a video.`);
  }
  for (const element of [{ vnaId: name }, { selector: name }]) {
    // A search that throws counts as no match, so the loop goes on to the selector or to the last
    // Refusal.
    const page = await pageWith(project, paths, element).catch(() => undefined);
    if (page === undefined) continue;
    const found = openSource((await readInside(project, page)).toString('utf8')).find(element)!;
    const asset = fileShown(found.getAttribute('src'), placeOf(page, new Set(paths)));
    if (asset === null || !isMedia(asset)) throw new Refusal(`${name} shows no picture or video of the project.`);
    const vnaId = found.getAttribute('data-vna-id');
    // An element found by selector is handed on by its id if it has one.
    return { asset, element: { page, ...(vnaId ? { vnaId } : element) } };
  }
  throw new Refusal(`Neither a file nor an element of the film is called ${name}.`);
}
