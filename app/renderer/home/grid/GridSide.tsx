/*
 * Draws the left column of the project grid, where the person narrows what the cards show. It
 * keeps no choices itself: words, folder and filters go to the `useGrid` store and the archive
 * switch to `useListView`, which the parent grid reads as well. The numbers beside the rows are
 * counted here from `listed`. While somebody waits for a project to be picked, the new video
 * button, the other workspaces and the archive row are left out.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { SearchField } from '@vantora/kit/controls/SearchField.tsx';
import { useRoving } from '@vantora/kit/surfaces/useRoving.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { RefObject } from 'react';
import { SidebarRow } from '../../frame/SidebarRow.tsx';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { useListView } from '../projects/listView.ts';
import { OtherWorkspaces } from './OtherWorkspaces.tsx';
import { NewVideo } from '../sidebar/NewVideo.tsx';
import { PageRows } from '../sidebar/PageRows.tsx';
import { closeGrid, formatFilters, notNarrowed, stateFilters, toggleFilter, useGrid, usePicking } from './gridView.ts';

interface GridSideProps {
  /**
   * Sorted and cut to either active or archived projects by the parent, but not yet narrowed by
   * words, folder or filters.
   */
  listed: readonly RecentProject[];
  /**
   * Looked up by project path in the filter keyed `working`; the other filters take no notice of
   * it.
   */
  working: readonly Folder[];
  /**
   * The parent owns this ref and focuses the field through it as soon as the grid mounts.
   */
  search: RefObject<HTMLInputElement | null>;
  /** Gives the focus to the first of the cards. */
  toCards: () => void;
}

/** Narrows the grid: words, folders, filters, and what is archived. */
export function GridSide({ listed, search, toCards, working }: GridSideProps) {
  const { projects } = useRecentProjects();
  const { archivedShown, folders } = useListView();
  const { filters, folder, place, query } = useGrid();
  // The selector gives a boolean, so this store causes a render when picking starts or ends, not
  // when one waiting function replaces another.
  const isPicking = usePicking(({ answer }) => answer !== null);
  // Counted from all recent projects, because `listed` holds just one side of the archive switch.
  const archived = projects.filter((project) => project.archived).length;
  const roving = useRoving<HTMLDivElement>();

  // Each number tells how many listed projects pass that one test, whatever else is on. With 3
  // pinned and 2 exported projects the rows say 3 and 2, even if both filters are pressed and a
  // single project passes both.
  const filterRows = (group: typeof stateFilters) =>
    group.map(({ icon, key, label, test }) => (
      <SidebarRow
        key={key}
        data-rove
        aria-pressed={filters.includes(key)}
        icon={<Icon name={icon} />}
        label={label}
        note={String(listed.filter((project) => test(project, working)).length)}
        folded={false}
        onPress={() => toggleFilter(key)}
      />
    ));
  return (
    <aside
      aria-label="Find projects"
      className="flex w-[252px] flex-none flex-col overflow-y-auto bg-side px-2.5 pb-2.5 narrow:w-[224px]"
    >
      <div className="drag-region h-11 flex-none" />
      {!isPicking && <NewVideo folded={false} />}
      <Button
        kind="plain"
        size="tool"
        aria-expanded
        icon={<Icon name="chevronLeft" size={15} />}
        className="mb-1.5 self-start text-ink-2!"
        onClick={closeGrid}
      >
        See less
      </Button>
      <div onClickCapture={closeGrid} className="contents">
        <PageRows place="top" folded={false} />
      </div>
      <div
        className="my-1.5 grid"
        onKeyDown={(event) => {
          // The key bubbles up from the search field. Every other key goes on untouched, so typing
          // works as usual; for this one the default caret move is stopped before the focus leaves
          // for the cards.
          if (event.key !== 'ArrowDown') return;
          event.preventDefault();
          toCards();
        }}
      >
        <SearchField
          ref={search}
          aria-label="Search projects"
          placeholder="Search projects"
          value={query}
          onSearch={(words) => useGrid.setState({ query: words })}
        />
      </div>
      <div {...roving} role="group" aria-label="Filter projects" className="grid gap-px">
        <SidebarRow
          data-rove
          icon={<Icon name="grid" />}
          label={archivedShown ? 'All archived' : 'All projects'}
          note={String(listed.length)}
          current={filters.length === 0 && folder === null}
          folded={false}
          onPress={() => useGrid.setState({ filters: [], folder: null })}
        />
        {!archivedShown &&
          folders.map(({ id, name, paths }) => (
            <SidebarRow
              key={id}
              data-rove
              icon={<Icon name="folder" />}
              label={name}
              note={String(listed.filter(({ path }) => paths.includes(path)).length)}
              current={folder === id}
              folded={false}
              onPress={() => useGrid.setState({ folder: id })}
            />
          ))}
        {filterRows(stateFilters)}
        <h2 className="mt-2.5 flex h-7 items-center pl-2 text-tool text-ink-3">Format</h2>
        {filterRows(formatFilters)}
      </div>
      {!query && !archivedShown && !isPicking && (place === 'all' || place === 'here') && <OtherWorkspaces />}
      <span className="min-h-3 flex-1" />
      {!isPicking && (
        <SidebarRow
          icon={<Icon name={archivedShown ? 'chevronLeft' : 'archive'} />}
          label={archivedShown ? 'Back to active projects' : 'Archived'}
          note={archivedShown ? undefined : String(archived)}
          aria-pressed={archivedShown}
          folded={false}
          onPress={() => {
            // Words, filters and folder are dropped before the lists change places. Otherwise a
            // folder chosen among the active projects would go on narrowing the archive, where no
            // folder rows are drawn to undo it.
            useGrid.setState(notNarrowed);
            useListView.setState({ archivedShown: !archivedShown });
          }}
        />
      )}
    </aside>
  );
}
