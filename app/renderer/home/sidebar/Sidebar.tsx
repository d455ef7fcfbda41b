/*
 * Lays out the sidebar from top to bottom: title bar buttons, new video, page rows, the project
 * list and the foot. Whether it is open comes from the view store, and its parts get the opposite
 * as `folded`. The list is worked out once here and handed to both `ProjectList` and
 * `SidebarFoot`, so the foot can count news in just those projects that the list leaves out. The
 * whole area also takes files dropped from outside for import.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import IconLayoutSidebarLeftCollapse from '@tabler/icons-react/icons/IconLayoutSidebarLeftCollapse';
import IconLayoutSidebarLeftExpand from '@tabler/icons-react/icons/IconLayoutSidebarLeftExpand';
import { classNames } from '@vantora/kit/classNames.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { useKeyLabel } from '../../frame/personKeys.ts';
import { TitlebarNav } from '../../frame/navigation/TitlebarNav.tsx';
import { toggleSidebar, useView } from '../../frame/navigation/viewStore.ts';
import { togglePalette } from '../../frame/palette/paletteStore.ts';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { canImport, importDropped } from '../found/foundProjects.ts';
import { NewVideo } from './NewVideo.tsx';
import { PageRows } from './PageRows.tsx';
import { ProjectList } from './ProjectList.tsx';
import { SidebarFoot } from './SidebarFoot.tsx';
import { useSidebarList } from './useSidebarList.ts';

/** The person's projects, and the ways to everything beside them. Folded it is a rail of icons. */
export function Sidebar() {
  const keyLabel = useKeyLabel();
  const open = useView(({ sidebarOpen }) => sidebarOpen);
  // One blocked project is enough for the warning, which has room only while the sidebar is open.
  const isBlocked = useRecentProjects().projects.some(({ readingBlocked }) => readingBlocked);
  const list = useSidebarList(!open);
  const Fold = open ? IconLayoutSidebarLeftCollapse : IconLayoutSidebarLeftExpand;
  return (
    <nav
      aria-label="Projects"
      onDragOver={(event) => {
        // Cancelling `dragover` is what permits a drop here. The files cannot be read until the
        // drop, so only the types are checked. A dragged project has a type of its own, which the
        // rows deal with.
        if (canImport() && event.dataTransfer.types.includes('Files')) event.preventDefault();
      }}
      onDrop={(event) => {
        const files = [...event.dataTransfer.files];
        // A drop without files, such as a project let go between rows, is left alone.
        if (!canImport() || files.length === 0) return;
        event.preventDefault();
        void importDropped(files);
      }}
      data-session-sidebar={open ? 'list' : 'rail'}
      className={classNames(
        'flex flex-none flex-col bg-side px-2.5 pb-2.5',
        open ? 'w-[252px] narrow:w-[224px]' : 'w-14 items-center',
      )}
    >
      <div className="drag-region clear-of-buttons-left flex h-11 flex-none items-center self-stretch">
        {open && <TitlebarNav />}
        <span className={classNames('no-drag flex', open ? 'ml-auto' : 'mx-auto')}>
          {open && (
            <IconButton label="Search" shortcut={keyLabel('findProject')} side="bottom" onClick={togglePalette}>
              <Icon name="search" />
            </IconButton>
          )}
          <IconButton
            label={open ? 'Fold the list' : 'Unfold the list'}
            shortcut={keyLabel('sidebar')}
            side="bottom"
            onClick={toggleSidebar}
          >
            <Fold size={16} stroke={1.75} />
          </IconButton>
        </span>
      </div>
      <NewVideo folded={!open} />
      <PageRows place="top" folded={!open} />
      {open && isBlocked && (
        <p role="alert" data-reading-blocked className="px-2 pt-2 text-tool text-failed">
          Reading projects is blocked: too many folders are not answering.
        </p>
      )}
      <ProjectList folded={!open} list={list} />
      <SidebarFoot folded={!open} list={list} />
    </nav>
  );
}
