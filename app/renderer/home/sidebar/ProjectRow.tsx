/*
 * Draws one project in the sidebar and ties it to what can be done with it: open, rename, pin,
 * open its menu, drag it, or drop another project on it. `useLit` decides when the buttons lie
 * over the row, and `useProjectState` supplies the note at its end. A dropped project is either
 * reordered through `place` or moved into this row's folder. While the project is being renamed in
 * its row, a text field stands in for all of this.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { PROJECT_DRAG } from '@vantora/studio-contracts/dragTypes.ts';
import type { ProjectGroup } from '@vantora/studio-contracts/projects/homeList.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { ProjectPicture } from '../../frame/project/ProjectPicture.tsx';
import { SidebarRow } from '../../frame/SidebarRow.tsx';
import { folderOf } from '../projects/listView.ts';
import { moveToFolder } from '../projects/moveToFolder.ts';
import { actOnProject, useRenaming } from '../projects/projectActions.ts';
import { ProjectMenuItems } from '../projects/ProjectMenuItems.tsx';
import { ProjectRenameField } from '../projects/ProjectRenameField.tsx';
import { RowActions, useLit } from './RowActions.tsx';
import { useProjectDrop } from './useProjectDrop.ts';
import { useProjectState } from './useProjectState.tsx';

interface ProjectRowProps {
  project: RecentProject;
  /** In which it is listed. */
  folder?: ProjectGroup | undefined;
  folded: boolean;
  /** Where the list stands in the person's own order: puts another project before this one, or moves this one on. */
  place?: { before: (other: string) => void; move: (step: 1 | -1) => void } | undefined;
}

export function ProjectRow({ folded, folder, place, project }: ProjectRowProps) {
  const { name, path, pinned = false } = project;
  // The same project can be renamed under another `as`; then this row stays as it is.
  const isRenamed = useRenaming((renaming) => renaming.path === path && renaming.as === 'row');
  const { isLit, onMenu, row } = useLit();
  const { note, spoken } = useProjectState(project);
  // Loose projects have undefined on both sides and so count as one group. A project from folder f
  // dropped on a loose row goes to `moveToFolder(other, null)`; it leaves f but is not placed
  // before this row.
  const { isOver, target } = useProjectDrop((other) => {
    if (folderOf(other)?.id === folder?.id) place?.before(other);
    else moveToFolder(other, folder?.id ?? null);
  });
  if (isRenamed && !folded) {
    return (
      <div className="flex min-h-row items-center gap-2.5 pr-1 pl-1.5">
        <ProjectPicture project={project} />
        <ProjectRenameField project={project} />
      </div>
    );
  }
  const hasActions = isLit && !folded;
  // Also sets the width of the gap that `note` leaves, because the buttons are positioned over the
  // row and take no room themselves.
  const hasPin = !project.archived && !folder?.pinned && !project.folderGone;
  return (
    <div
      {...row}
      {...target}
      draggable
      onDragStart={({ dataTransfer }) => {
        dataTransfer.setData(PROJECT_DRAG, path);
        // Has to include 'move', the effect that `useProjectDrop` asks for; otherwise the browser
        // would refuse the drop.
        dataTransfer.effectAllowed = 'copyMove';
      }}
      className={isOver ? 'relative rounded-[7px] bg-hover' : 'relative'}
    >
      <SidebarRow
        data-rove
        data-session-row={path}
        icon={<ProjectPicture project={project} />}
        label={name}
        spoken={spoken}
        note={hasActions ? <span className={hasPin ? 'block w-11' : 'block w-5'} /> : <span aria-hidden>{note}</span>}
        folded={folded}
        inside={folder !== undefined}
        onPress={() => void navigateTo({ kind: 'project', path })}
        onKeyDown={(event) => {
          // Keys not handled here return early and keep their default action.
          if (event.key === 'F2') void actOnProject('rename', project);
          else if (event.altKey && event.key === 'ArrowUp') place?.move(-1);
          else if (event.altKey && event.key === 'ArrowDown') place?.move(1);
          else return;
          event.preventDefault();
        }}
      />
      {hasActions && (
        <RowActions
          label={`Actions for ${name}`}
          onMenu={onMenu}
          buttons={
            hasPin && (
              <IconButton
                size="tool"
                label={`${pinned ? 'Unpin' : 'Pin'} ${name}`}
                on={pinned}
                onClick={() => void actOnProject('pin', project)}
              >
                <Icon name={pinned ? 'unpin' : 'pin'} size={15} />
              </IconButton>
            )
          }
        >
          <ProjectMenuItems project={project} />
        </RowActions>
      )}
    </div>
  );
}
