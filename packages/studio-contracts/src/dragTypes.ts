import type { MediaKind } from './media/mediaRecord.ts';
import type { Folder, ProjectPath } from './units.ts';

/** What a drag carries between the app's panels, by data type. */
export const MEDIA_DRAG = 'application/x-vantora-media';
/** The name of a block of the catalogue. */
export const BLOCK_DRAG = 'application/x-vantora-block';
/** A file or folder on its way to another folder of the same project. */
export const SHELF_MOVE_DRAG = 'application/x-vantora-shelf-move';
/** A project's folder. */
export const PROJECT_DRAG = 'application/x-vantora-project';
/** The id of something that the person has saved to make films from. */
export const INSPIRATION_DRAG = 'application/x-vantora-inspiration';
/** The id of a moment of the library, on its way to the saved ones. */
export const MOMENT_DRAG = 'application/x-vantora-moment';
/** JSON list of the projects' folders in a folder of the list. */
export const SESSION_FOLDER_DRAG = 'application/x-vantora-session-folder';

export type MediaDrag = { kind: MediaKind; name: string } & (
  | { source: 'project'; path: ProjectPath }
  | { source: 'library'; sha: string }
);

const kinds: readonly string[] = ['image', 'video', 'audio', 'font', 'other'] satisfies MediaKind[];

/** Any page can offer a drag of this type, so the text is checked. */
export function parseMediaDrag(text: string): MediaDrag | null {
  const { source, path, sha, kind, name } = readObject(text);
  if (typeof name !== 'string' || typeof kind !== 'string' || !kinds.includes(kind)) return null;
  const medium = { kind: kind as MediaKind, name };
  if (source === 'project' && typeof path === 'string') return { ...medium, source, path };
  if (source === 'library' && typeof sha === 'string') return { ...medium, source, sha };
  return null;
}

export interface ShelfMove {
  project: Folder;
  path: ProjectPath;
  folder: boolean;
}

export function parseShelfMove(text: string): ShelfMove | null {
  const { project, path, folder } = readObject(text);
  if (typeof project !== 'string' || typeof path !== 'string') return null;
  return { project, path, folder: folder === true };
}

function readObject(text: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'object' && value ? (value as Record<string, unknown>) : {};
  } catch {
    return {};
  }
}
