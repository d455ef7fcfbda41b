import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { copyText } from '../../frame/copyText.ts';
import { systemWords } from '../../frame/platform.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useStyleDialog } from '../../styles/styleDialog.ts';

export type ProjectAct =
  | 'find'
  | 'rename'
  | 'duplicate'
  | 'save-style'
  | 'undo-last-run'
  | 'pin'
  | 'archive'
  | 'reveal'
  | 'copy-path'
  | 'trash'
  | 'remove';

/** A project is listed beside Home and on the wall. */
export type ListedAs = 'row' | 'tile';

/** The project whose name is being typed, and where. */
export const useRenaming = create<{ path: Folder | null; as?: ListedAs }>(() => ({ path: null }));

const { showNotice } = noticeChannel('sessions');

/** What a person does with a project in the list, from any row, tile or key. */
export function actOnProject(act: ProjectAct, project: RecentProject, as: ListedAs = 'row'): Promise<void> {
  return tellFailure(run(act, project, as));
}

/** Nothing is heard of its failed run until then. */
export function snoozeProject({ path }: RecentProject, until: Epoch): Promise<void> {
  return tellFailure(desktop.projects.snooze(path, until));
}

async function tellFailure(act: Promise<void>) {
  try {
    await act;
  } catch (failure) {
    showNotice(failureSentence(failure), 'error');
  }
}

/** A project that could not be thrown away, until the person tries again or lets it be. */
export const useTrash = create<{ project: RecentProject | null; failure: string; busy: boolean }>(() => ({
  project: null,
  failure: '',
  busy: false,
}));

/** The system's own window asks first. */
export async function moveToTrash(project: RecentProject): Promise<void> {
  useTrash.setState({ busy: true, failure: '' });
  const otherwise = `Could not move that project to the ${systemWords.trashName}`;
  const failure = await desktop.projects.trash([project.path]).then(
    ({ failed: [first] }) => first?.reason,
    (thrown: unknown) => failureSentence(thrown, otherwise),
  );
  useTrash.setState({ busy: false, project: failure === undefined ? null : project, failure: failure ?? '' });
}

async function run(act: ProjectAct, project: RecentProject, as: ListedAs) {
  const { path, pinned = false, archived = false } = project;
  const { projects } = desktop;
  switch (act) {
    case 'find': {
      const folder = await projects.chooseFolder();
      if (folder) await projects.relink(path, folder);
      return;
    }
    case 'rename':
      return useRenaming.setState({ path, as });
    case 'duplicate':
      await projects.duplicate(path);
      return;
    case 'save-style':
      return useStyleDialog.setState({ project });
    case 'undo-last-run': {
      const answer = await desktop.agent.undoLastRun(path);
      if (!answer.ok && answer.reason) showNotice(answer.reason, 'error');
      return;
    }
    case 'pin':
      return projects.organize(path, 'pinned', !pinned);
    case 'archive':
      return projects.organize(path, 'archived', !archived);
    case 'reveal':
      return projects.reveal(path);
    case 'copy-path':
      return showNotice((await copyText(path)) ? 'Copied.' : 'Could not copy.');
    case 'remove':
      return projects.remove(path);
    case 'trash':
      return moveToTrash(project);
  }
}
