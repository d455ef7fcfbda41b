/*
 * Lists a project's media for the shelf by joining the server's file list with the text of the
 * film's page, which tells what is in use.
 */
import { hiddenFromMedia, isMedia, kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { FILM_PAGE } from '../../studio/clipKey.ts';
import { readProjectFile } from '../../studio/saves/projectFiles.ts';

export interface ShelfItem {
  path: ProjectPath;
  name: string;
  kind: MediaKind;
  /** The film's page names it. */
  used: boolean;
}

const kindOrder: Record<MediaKind, number> = { video: 0, image: 1, audio: 2, font: 3, other: 4 };

/** The project's own media: what the film uses first, then by kind and name. */
export async function listShelf(projectId: string): Promise<ShelfItem[]> {
  // A page that cannot be read counts as empty, so nothing is marked as used; a file list that
  // cannot be read fails the whole call.
  const [answer, film] = await Promise.all([
    fetch(`/api/projects/${encodeURIComponent(projectId)}`),
    readProjectFile(projectId, FILM_PAGE).catch(() => ''),
  ]);
  if (!answer.ok) throw new Error(`The files could not be read (${answer.status}).`);
  const { files } = (await answer.json()) as { files: ProjectPath[] };
  // The page may write a path plainly or encoded, `my clip.mp4` or `my%20clip.mp4`, so both are
  // looked for. Kind decides only among equally used files, and name only within a kind.
  return files
    .filter((path) => isMedia(path) && !hiddenFromMedia(path))
    .map((path) => ({
      path,
      name: path.slice(path.lastIndexOf('/') + 1),
      kind: kindOf(path),
      used: film.includes(path) || film.includes(encodeURI(path)),
    }))
    .sort(
      (one, other) =>
        Number(other.used) - Number(one.used) ||
        kindOrder[one.kind] - kindOrder[other.kind] ||
        one.name.localeCompare(other.name),
    );
}
