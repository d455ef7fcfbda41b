import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { isWithin } from '@vantora/system/files/unreadable.ts';
import { lstat, mkdir } from 'node:fs/promises';

import { followLinks } from '../folderLinks.ts';
import { onOneDrive } from '../moving/folderMoves.ts';
import type { FolderMove } from '../moving/moveNotes.ts';
import { type ProjectMover, projectsIn } from '../moving/projectMover.ts';

/**
 * At launch: the projects of the folder that earlier versions used go to today's. Only where that is a rename; a copy to
 * another drive is the person's to ask for. One that cannot move stays in the list where it is.
 */
export async function moveOldProjects(oldFolder: string, root: string, mover: ProjectMover): Promise<FolderMove[]> {
  const isFolder = (await unlessMissing(lstat(oldFolder)))?.isDirectory();
  const projects = isFolder && !isWithin(oldFolder, root) ? await projectsIn(oldFolder) : [];
  if (!projects.length) return [];
  await mkdir(root, { recursive: true });
  if (!(await onOneDrive(oldFolder, root))) return [];

  const moved: FolderMove[] = [];
  for (const from of projects) {
    try {
      moved.push({ from, to: (await mover.moveInto(from, root)).to });
    } catch (failure) {
      noteError(failure, 'oldProjects');
    }
  }
  for (const folder of [root, oldFolder]) await followLinks(folder, moved);
  return moved;
}
