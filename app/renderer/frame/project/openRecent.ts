import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { noticeChannel } from '../notices/noticeStore.ts';
import { failureSentence } from '../reports.ts';
import { frameToken } from './frameTokens.ts';
import { setProject } from './projectSession.ts';
import { refreshProjects } from './recentProjects.ts';

export type RecentToOpen = Pick<RecentProject, 'path'> & Partial<Pick<RecentProject, 'id' | 'name' | 'folderGone'>>;

interface OpenParts {
  onError: (sentence: string) => void;
  onOpened?: (project: RecentProject) => void;
  /** The person has found the folder that was missing, perhaps long after they had asked for it. */
  onFound?: () => void;
}

/** Answers whether the project is open; what stands in the way is told in a notice or through `onError`. */
export async function openRecent(
  recent: RecentToOpen,
  { onError, onOpened = setProject, onFound }: OpenParts,
): Promise<boolean> {
  const { id, path, name, folderGone } = recent;
  if (folderGone && name) {
    tellFolderMissing({ path, name }, (found) => {
      onFound?.();
      void openRecent({ path: found }, { onError, onOpened });
    });
    return false;
  }
  // The film's frame then begins with the project's screen.
  if (id) frameToken(id).catch(() => undefined);
  try {
    const opened = await desktop.projects.open(path);
    if (opened.movedUp) {
      home.showNotice(
        `“${opened.name}” had its files one folder down, in “${opened.movedUp}”; they're back in place now.`,
      );
    }
    onOpened(opened);
    return true;
  } catch (failure) {
    onError(failureSentence(failure));
    return false;
  }
}

const home = noticeChannel('home');

function tellFolderMissing({ path, name }: { path: string; name: string }, retry: (path: string) => void) {
  const tellFailure = (failure: unknown) =>
    home.showNotice(failureSentence(failure, "Vantora couldn't change that project."), 'error');

  async function findIt(dismiss: () => void) {
    try {
      const folder = await desktop.projects.chooseFolder();
      if (!folder) return;
      const found = await desktop.projects.relink(path, folder);
      dismiss();
      retry(found);
    } catch (failure) {
      tellFailure(failure);
    }
  }

  async function removeFromHome(dismiss: () => void) {
    try {
      await desktop.projects.remove(path).finally(dismiss);
      await refreshProjects();
    } catch (failure) {
      tellFailure(failure);
    }
  }

  home.showNotice(
    `${name}'s folder is missing.`,
    'info',
    // A browser tab has no folder picker.
    'chooseFolder' in desktop.projects ? { label: 'Find it', run: findIt } : null,
    { untilDismissed: true, secondary: { label: 'Remove from Home', run: removeFromHome } },
  );
}
