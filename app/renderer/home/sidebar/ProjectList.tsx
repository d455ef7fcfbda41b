/*
 * Draws the scrolling middle of the sidebar: either the archived projects alone, or the pinned
 * rows above the projects, with any found ones ahead of the latter. The rows arrive ready in
 * `list`; each section hands its items to a `VirtualList`, and `Row` picks what to draw by the
 * kind of the item. The scrolling element goes back into `list`, since the virtual lists and the
 * peek both work on it. A change of order leaves a row through `place`, which calls `placeBefore`
 * with the paths of the listed projects.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { useRoving } from '@vantora/kit/surfaces/useRoving.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { memo, useMemo } from 'react';
import { VirtualList } from '../../frame/VirtualList.tsx';
import { FoundRows, ImportAll } from '../found/FoundRows.tsx';
import { placeBefore, toggleShowingAll, useListView } from '../projects/listView.ts';
import { FolderRow } from './FolderRow.tsx';
import { ListHeader } from './ListHeader.tsx';
import { ListMenu } from './ListMenu.tsx';
import { ListOptions } from './ListOptions.tsx';
import type { ListItem } from './listRows.ts';
import { ProjectRow } from './ProjectRow.tsx';
import { RowPeek } from './RowPeek.tsx';
import type { SidebarList } from './useSidebarList.ts';

export function ProjectList({ folded, list }: { folded: boolean; list: SidebarList }) {
  // `at` guards the line for an empty list: that line needs 'ready', nothing listed and nothing
  // found, so an empty `listed` is not enough by itself.
  const { at, found, listed, room, rows, scroller, setScroller, showsArchived } = list;
  const { ref, ...roving } = useRoving<HTMLDivElement>();
  const { folders, shut } = useListView();
  const order = useMemo(() => listed.map(({ path }) => path), [listed]);
  // `Row` is memoised and gets this array as `items`, so a new array at each render would draw the
  // archived rows anew.
  const archived = useMemo(
    () => listed.map((project): ListItem => ({ kind: 'project', key: project.id, project })),
    [listed],
  );
  // With a folder among them, 'Pinned Projects' would no longer fit as the title.
  const hasPinnedFolder = folders.some(({ pinned }) => pinned);

  // A row gets the same array that its section draws, and looks for its neighbours there, so a
  // move by keyboard cannot cross into the other section.
  const draw = (items: ListItem[]) => (
    <VirtualList items={items} keyOf={({ key }) => key} scroller={scroller} rowHeight={33} className="grid gap-px">
      {(item) => <Row item={item} items={items} folded={folded} order={order} />}
    </VirtualList>
  );
  return (
    <>
      <ListMenu>
        <div
          {...roving}
          ref={(element) => {
            // Two sides need the element: the roving focus through its ref, the lists and the peek
            // through `setScroller`. React passes null when the element goes, which clears both.
            ref.current = element;
            setScroller(element);
          }}
          data-session-list
          className={classNames(
            'min-h-0 flex-1 overflow-y-auto [scrollbar-width:none]',
            folded ? '-mx-2.5 px-1.5' : '-mx-1 px-1',
          )}
        >
          {showsArchived && (
            <section aria-label="Archived projects">
              <div className="mt-2.5 flex h-7 items-center justify-between pr-1 pl-2 text-tool text-ink-3">
                <h2>Archived projects</h2>
                <ListOptions hasFolders={false} />
              </div>
              {draw(archived)}
            </section>
          )}
          {!showsArchived && rows.pinned.length > 0 && (
            <section aria-label="Pinned">
              {!folded && <ListHeader section="pinned" title={hasPinnedFolder ? 'Pinned' : 'Pinned Projects'} />}
              {(folded || !shut.includes('pinned')) && draw(rows.pinned)}
            </section>
          )}
          {!showsArchived && (
            <section aria-label="Projects">
              {!folded && (
                <ListHeader section="projects" title="Projects">
                  {found.length > 0 && <ImportAll found={found} />}
                  <ListOptions hasFolders />
                </ListHeader>
              )}
              {found.length > 0 && <FoundRows found={found} room={room} />}
              {(folded || !shut.includes('projects')) && draw(rows.projects)}
            </section>
          )}
          {!folded && at === 'ready' && listed.length === 0 && found.length === 0 && (
            <p className="px-2 pt-2 text-read text-ink-3">
              {showsArchived ? 'Projects that you archive rest here.' : 'Your films will be listed here.'}
            </p>
          )}
        </div>
      </ListMenu>
      {!folded && <RowPeek list={scroller} />}
    </>
  );
}

interface RowProps {
  /**
   * Has to be the very object that stands in `items`, because its position is looked up by
   * identity.
   */
  item: ListItem;
  /** The section's. */
  items: ListItem[];
  folded: boolean;
  /** The paths of all that are listed. */
  order: Folder[];
}

/** Most rows stay as they are while the list scrolls. */
const Row = memo(function Row({ folded, item, items, order }: RowProps) {
  // Both hooks come before the first return, since React needs the same hooks in the same order
  // whatever the kind.
  const isOwnOrder = useListView(({ sort }) => sort.by === 'custom');
  const showsAll = useListView(({ showingAll }) => item.kind === 'more' && showingAll.includes(item.folder.id));
  if (item.kind === 'held') return folded ? null : <HeldRow />;
  if (item.kind === 'folder') return <FolderRow folder={item.folder} projects={item.projects} folded={folded} />;
  if (item.kind === 'more') {
    return folded ? null : (
      <button
        type="button"
        data-rove
        data-folder-more={item.folder.id}
        aria-expanded={showsAll}
        onClick={() => toggleShowingAll(item.folder.id)}
        className="h-row w-full rounded-[7px] pl-[70px] text-left text-tool text-ink-3 transition-colors hover:bg-hover hover:text-ink"
      >
        {showsAll ? 'Show less' : 'Show more'}
      </button>
    );
  }
  const { folder, project } = item;
  /** Its neighbour, unless that stands in another folder. */
  const beside = (step: 1 | -1) => {
    // Past either end this is undefined, so a move stops there. With b in folder f and a loose c
    // after it, b has no neighbour at step 1 either: 'f' is not undefined.
    const other = items[items.indexOf(item) + step];
    return other?.kind === 'project' && other.folder?.id === folder?.id ? other.project.path : undefined;
  };
  const place = {
    before: (other: Folder) => placeBefore(other, project.path, order),
    move(step: 1 | -1) {
      // Moving down is written as the neighbour moving up. In a, b, c, moving b up puts b before
      // a, and moving b down puts c before b.
      const other = beside(step);
      if (other && step < 0) placeBefore(project.path, other, order);
      else if (other) placeBefore(other, project.path, order);
    },
  };
  // In any other sort order the row gets no `place`, so its Alt+arrow keys and drops from the same
  // folder change nothing.
  return <ProjectRow project={project} folder={folder} folded={folded} place={isOwnOrder ? place : undefined} />;
});

function HeldRow() {
  return (
    <div className="flex h-row items-center gap-2.5 pl-5">
      <Shimmer className="h-6 w-10 rounded-[3.5px]" />
      <Shimmer className="h-2.5 w-24 rounded-control" />
    </div>
  );
}
