import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { realpath } from 'node:fs/promises';
import { join, relative } from 'node:path';

/** Private, whoever asks from outside. */
export const isHidden = (path: ProjectPath): boolean =>
  path.split(/[/\\]/).some((name) => name.startsWith('.') && name !== '.');

/**
 * Whether a film may have a file: whoever wrote it, it gets nothing whose name, or a folder's on the way, begins with a dot.
 * There lie passwords, chats and the repository. Nor does a link lead there, or out of the project.
 */
export async function isShown(project: Folder, path: ProjectPath): Promise<boolean> {
  if (isHidden(path)) return false;
  const [root, real] = await Promise.all([realpath(project), unlessMissing(realpath(join(project, path)))]);
  // The way out of a folder begins with dots too; on another drive it is a whole path.
  const way = real && relative(root, real);
  return way !== undefined && !isHidden(way) && join(root, way) === real;
}

/** For what becomes part of a film's page. */
export async function readShown(project: Folder, path: ProjectPath): Promise<Buffer> {
  if (!(await isShown(project, path))) throw new Refusal(`${JSON.stringify(path)} is no file that a film may read.`);
  return readInside(project, path);
}
