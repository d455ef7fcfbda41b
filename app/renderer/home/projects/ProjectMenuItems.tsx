/*
 * Decides which menu entries a project gets, from its own state and from what the desktop bridge
 * offers. Entries made by `item` pass their act to actOnProject, while snoozing and moving to a
 * folder call their own functions. A project whose folder is gone gets a short menu instead of the
 * full one.
 */
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { systemWords } from '../../frame/platform.ts';
import { useLimitReset } from '../../runs/projectRuns.ts';
import { useOffersStyles } from '../../styles/useOffersStyles.ts';
import { MoveToFolder } from './MoveToFolder.tsx';
import { isExample } from '../../frame/project/isExample.ts';
import { actOnProject, snoozeProject, type ListedAs, type ProjectAct } from './projectActions.ts';

/** Everything that can be done to a project in the list. A browser tab lacks what needs the computer's own windows. */
export function ProjectMenuItems({ as, project }: { project: RecentProject; as?: ListedAs }) {
  // Undefined leaves the snooze entry out; any other value is handed on as the time to snooze
  // until.
  const limitReset = useLimitReset(project);
  const offersStyles = useOffersStyles(project);
  const item = (act: ProjectAct, label: string, tone?: 'danger') => (
    <MenuItem tone={tone} onClick={() => void actOnProject(act, project, as)}>
      {label}
    </MenuItem>
  );
  // Stands after the hooks, which have to run at each render. Without a folder there is nothing to
  // rename, copy or reveal, so only finding and removing remain.
  if (project.folderGone) {
    return (
      <>
        {'chooseFolder' in desktop.projects && item('find', 'Find it')}
        {item('remove', 'Remove from Home')}
      </>
    );
  }
  // The `in` tests ask for the method itself, so an entry appears just where the bridge can do it.
  // An archived project can be neither pinned nor moved until it is restored, and an example can
  // be neither duplicated nor put in the trash.
  return (
    <>
      {limitReset !== undefined && (
        <>
          <MenuItem onClick={() => void snoozeProject(project, limitReset)}>Snooze until reset</MenuItem>
          <MenuSeparator />
        </>
      )}
      {item('rename', 'Rename')}
      {!isExample(project) && item('duplicate', 'Duplicate')}
      {offersStyles && item('save-style', 'Save style')}
      {'undoLastRun' in desktop.agent && item('undo-last-run', 'Undo last run')}
      {!project.archived && item('pin', project.pinned ? 'Unpin' : 'Pin')}
      {item('archive', project.archived ? 'Restore' : 'Archive')}
      {!project.archived && <MoveToFolder path={project.path} />}
      <MenuSeparator />
      {'reveal' in desktop.projects && item('reveal', systemWords.reveal)}
      {item('copy-path', 'Copy path')}
      {!isExample(project) && 'trash' in desktop.projects && (
        <>
          <MenuSeparator />
          {item('trash', `Move to ${systemWords.trashName}`, 'danger')}
        </>
      )}
    </>
  );
}
