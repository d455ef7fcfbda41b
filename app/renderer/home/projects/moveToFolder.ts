/*
 * Moves a project between the folders of the list and shows a notice whose Undo takes the move
 * back. Both exported functions end in `move`, which notes the old folder before the change and
 * looks at the store afresh when Undo is run.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { recentProjects } from '../../frame/project/recentProjects.ts';
import { deleteFolder, folderOf, makeFolder, putIntoFolder, useListView } from './listView.ts';

const { showNotice } = noticeChannel('sessions');

/** Moves a project into a folder of the list, or out of its own for null, and offers the way back. */
export function moveToFolder(path: Folder, target: string | null): void {
  move(path, target, false);
}

export function moveToNewFolder(path: Folder): void {
  const id = makeFolder();
  // `makeFolder` opens the new folder's name for typing; here it keeps the name it was given.
  useListView.setState({ naming: null });
  move(path, id, true);
}

function move(path: Folder, target: string | null, isMadeForIt: boolean) {
  const from = folderOf(path);
  // No folder counts as null on both sides, so a project outside all folders cannot be taken out
  // again.
  if ((from?.id ?? null) === target) return;
  putIntoFolder(path, target);
  const into = folderOf(path);
  const project = recentProjects().find((one) => one.path === path)?.name ?? 'the project';
  const undo = (dismiss: () => void) => {
    // If the old folder has been deleted since, no id matches and the project ends up in none.
    putIntoFolder(path, from?.id ?? null);
    const now = useListView.getState().folders.find(({ id }) => id === target);
    const isUntouched = now && now.paths.length === 0 && !now.pinned && now.name === into?.name;
    if (isMadeForIt && isUntouched) deleteFolder(now.id);
    dismiss();
  };
  showNotice(
    into ? `Moved ${project} to ${into.name}` : `Took ${project} out of ${from?.name}`,
    'info',
    { label: 'Undo', run: undo },
    { leavesFocus: true },
  );
}
