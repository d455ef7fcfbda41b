/*
 * Shows one folder in the sidebar and lets it be opened, peeked into, renamed, pinned, deleted or
 * filled by dropping projects on it. Changes go to the list's store, and the row draws itself anew
 * from the folder and projects it is handed. While the store names this folder for naming,
 * FolderNameField takes the row's place. Failures and the undo of a deletion go to the notices of
 * the sessions channel.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { Peek } from '@vantora/kit/popups/Peek.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { ProjectGroup } from '@vantora/studio-contracts/projects/homeList.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { startProject, useStartingProject } from '../../frame/project/newProject.ts';
import { SidebarRow } from '../../frame/SidebarRow.tsx';
import { useWaitingProjects } from '../../runs/projectRuns.ts';
import { changeFolder, deleteFolder, putIntoFolder, useListView } from '../projects/listView.ts';
import { moveToFolder } from '../projects/moveToFolder.ts';
import { PosterFan } from '../projects/PosterFan.tsx';
import { FolderPeek } from './FolderPeek.tsx';
import { FolderNameField } from './FolderNameField.tsx';
import { RowActions, useLit } from './RowActions.tsx';
import { useProjectDrop } from './useProjectDrop.ts';

interface FolderRowProps {
  folder: ProjectGroup;
  /** Those inside that are listed. */
  projects: readonly RecentProject[];
  folded: boolean;
}

export function FolderRow({ folded, folder, projects }: FolderRowProps) {
  const { id, name, open = false } = folder;
  // Null for other folders, so naming one does not render all the rows again.
  const naming = useListView((view) => (view.naming?.id === id ? view.naming : null));
  const waiting = useWaitingProjects(projects);
  const { hasMenu, isLit, onMenu, row } = useLit();
  const busy = useStartingProject((starting) => starting.busy);
  const toggle = () => changeFolder(id, { open: !open });
  // Dropping moves the project in. The second callback sets open to true and does not toggle, so
  // calling it twice does no harm.
  const { isOver, target } = useProjectDrop(
    (path) => moveToFolder(path, id),
    () => changeFolder(id, { open: true }),
  );
  // Stands after all the hooks, whose number must be the same at each render. A folded sidebar has
  // no room for the field and keeps the row.
  if (naming && !folded) return <FolderNameField folder={folder} isFresh={naming.fresh} />;
  // Decides the right end of the row too: the actions get an empty space to lie over, else the
  // number waiting is shown, else the number of projects, and nothing for 0.
  const hasActions = isLit && !folded;
  // The peek is off while an open folder already lists its projects, during a drop and under the
  // menu. In the folded sidebar an open folder can still be peeked into.
  return (
    <div {...row} {...target} className={isOver ? 'relative rounded-[7px] bg-press' : 'relative'}>
      <Peek
        aria-label={name}
        disabled={(open && !folded) || isOver || hasMenu}
        trigger={
          <div>
            <SidebarRow
              data-rove
              data-folder-row={id}
              aria-expanded={open}
              icon={open || isLit ? <Icon name="folder" /> : <PosterFan projects={projects} />}
              label={name}
              spoken={waiting > 0 ? `${waiting} waiting for you` : undefined}
              note={
                hasActions ? (
                  <span className="block w-5" />
                ) : waiting > 0 ? (
                  <Badge tone="waiting">{waiting}</Badge>
                ) : (
                  projects.length || null
                )
              }
              strong={waiting > 0}
              folded={folded}
              hint={false}
              onPress={toggle}
              onKeyDown={(event) => {
                // F2 does the same as Rename in the menu; other keys are left to whoever listens
                // further up.
                if (event.key !== 'F2') return;
                event.preventDefault();
                startNaming(id);
              }}
            />
          </div>
        }
      >
        {(close) => <FolderPeek name={name} projects={projects} onChosen={close} />}
      </Peek>
      {hasActions && (
        <RowActions label={`Actions for folder ${name}`} onMenu={onMenu}>
          <MenuItem
            disabled={busy}
            onClick={() => void startProject(tellError, { onMade: (path) => putIntoFolder(path, id) })}
          >
            New video in this folder
          </MenuItem>
          <MenuSeparator />
          <MenuItem onClick={() => startNaming(id)}>Rename</MenuItem>
          <MenuItem onClick={() => changeFolder(id, { pinned: !folder.pinned })}>
            {folder.pinned ? 'Unpin' : 'Pin'}
          </MenuItem>
          <MenuItem tone="danger" onClick={() => deleteWithUndo(folder)}>
            Delete folder
          </MenuItem>
        </RowActions>
      )}
    </div>
  );
}

const { showNotice } = noticeChannel('sessions');
const tellError = (sentence: string) => showNotice(sentence, 'error');
/**
 * Not fresh: Escape then ends the naming and leaves the folder where it is.
 */
const startNaming = (id: string) => useListView.setState({ naming: { id, fresh: false } });

function deleteWithUndo({ id, name }: ProjectGroup) {
  // deleteFolder deletes at once and returns the function that brings the folder back, so Undo
  // works as long as the notice holds it.
  const bringBack = deleteFolder(id);
  const undo = (dismiss: () => void) => {
    bringBack();
    dismiss();
  };
  showNotice(`Deleted the folder ${name}. Its projects are still there.`, 'info', { label: 'Undo', run: undo });
}
