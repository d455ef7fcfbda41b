/*
 * Lays the grid of projects over the whole window and turns the choices in the stores into
 * sections of cards. Projects are sorted and split by archive, narrowed by filters and words, then
 * by folder, and at last grouped under headings; the side column gets the list from before the
 * narrowing, for its counts. Mounting moves the focus to the search field and lets the cards grow
 * in, and unmounting gives the focus back. If somebody waits for a pick, choosing a card answers
 * them and closes the grid.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { useDeferredValue, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { onProjectSwitch } from '../../frame/project/projectSession.ts';
import { useRecentProjects } from '../../frame/project/recentProjects.ts';
import { useFreeEscape } from '../../frame/useFreeEscape.ts';
import { useWorkingProjects } from '../../runs/projectRuns.ts';
import { PicksBar } from '../picks/PicksBar.tsx';
import { useListView } from '../projects/listView.ts';
import { SortChoice } from '../projects/SortChoice.tsx';
import { sortProjects } from '../projects/sortProjects.ts';
import { CloudPlaceList } from '../../sharing/cloud/CloudPlaceList.tsx';
import { useHasPlaces } from '../../sharing/cloud/cloudStore.ts';
import { PlaceTabs } from '../../sharing/cloud/PlaceTabs.tsx';
import { CardList } from '../wall/CardList.tsx';
import type { CardLayout } from '../wall/ProjectCard.tsx';
import { FolderShelf } from './FolderShelf.tsx';
import { GridSide } from './GridSide.tsx';
import { allFilters, closeGrid, passing, useGrid, usePicking } from './gridView.ts';
import { growCards } from './growCards.ts';
import { projectSections } from './projectSections.ts';

/** All projects, over Home. */
export function ProjectsGrid() {
  const { at, projects } = useRecentProjects();
  const { archivedShown, folders, sort } = useListView();
  const { filters, folder: folderId, layout, place: chosenPlace, query } = useGrid();
  const pick = usePicking((picking) => picking.answer);
  // Without any places the stored choice is ignored, so that it cannot hide the local projects.
  const place = useHasPlaces() ? chosenPlace : 'all';
  const working = useWorkingProjects();
  const search = useRef<HTMLInputElement>(null);
  const toSearch = () => search.current?.focus();
  // Lags behind the typed words while React is busy, so typing stays quick. Cards, tabs and empty
  // words all use this value and therefore agree with each other; only the search field shows
  // `query` itself.
  const asked = useDeferredValue(query);

  const grid = useRef<HTMLDivElement>(null);
  const cameFrom = useRef<Element>(null);
  // Home lets go of the focus right after this, and takes it again only once the grid is gone.
  useLayoutEffect(() => {
    // Has to be read before the search field takes the focus, or the grid would later give the
    // focus back to its own field.
    cameFrom.current = document.activeElement;
    toSearch();
    // The cards are drawn once their list is there, still before the first picture.
    const frame = requestAnimationFrame(() => growCards(grid.current!));
    // If the grid goes before the frame comes, `grid.current` would be null when the cards are to
    // grow.
    return () => cancelAnimationFrame(frame);
  }, []);
  useFreeEscape(closeGrid);
  // Only a switch to some project closes the grid; one without a `to` leaves it open.
  useEffect(() => onProjectSwitch(({ to }) => to && closeGrid()), []);
  useEffect(
    () => () => {
      // Runs once, on unmounting. The check also covers null, when nothing had the focus.
      if (cameFrom.current instanceof HTMLElement) cameFrom.current.focus();
    },
    [],
  );

  // A project without the `archived` field counts as active.
  const listed = useMemo(
    () => sortProjects(projects, sort).filter(({ archived = false }) => archived === archivedShown),
    [archivedShown, projects, sort],
  );
  // An id that matches no folder gives undefined, and the grid then behaves as if no folder were
  // chosen.
  const folder = folders.find(({ id }) => id === folderId);
  // The folder is not counted here, and a query of nothing but spaces does not narrow.
  const isNarrowed = filters.length > 0 || asked.trim() !== '';
  /** Folders, filters and the archive are of this computer. */
  const isWide = !pick && !folder && !archivedShown && filters.length === 0;
  // The cards of this computer are hidden only in the wide view with another place chosen. As soon
  // as a folder, a filter, the archive or a pick is in force, the chosen place no longer matters.
  const isHere = !isWide || place === 'all' || place === 'here';
  // The shelf stands only in the view that nothing narrows. With words or filters on, projects
  // inside folders must show up as cards of their own.
  const hasShelf = isHere && !folder && !archivedShown && !isNarrowed && folders.length > 0;
  const shown = useMemo(() => passing(listed, { filters, query: asked }, working), [asked, filters, listed, working]);
  // An open folder keeps just its own projects. With the shelf drawn, projects in folders are
  // taken out, because the shelf already stands for them; without it the set is empty and nothing
  // is taken out, so a search also finds what lies in folders.
  const here = useMemo(() => {
    const inFolders = new Set(hasShelf ? folders.flatMap(({ paths }) => paths) : []);
    return shown.filter(({ path }) => (folder ? folder.paths.includes(path) : !inFolders.has(path)));
  }, [folder, folders, hasShelf, shown]);
  // With the pinned filter on, every card left is pinned, and a separate section for them would
  // say nothing.
  const sections = useMemo(
    () => (isHere ? projectSections(here, sort.by, { pinnedFirst: !filters.includes('pinned') }) : []),
    [filters, here, isHere, sort.by],
  );

  // How many there are before words and filters are applied, within the open folder if there is
  // one.
  const total = folder ? listed.filter(({ path }) => folder.paths.includes(path)).length : listed.length;
  // With the shelf, `here` lacks the projects in folders, so the plain total is given. Otherwise 4
  // matches among 12 read “4 of 12”, and 12 among 12 read “12”.
  const count = hasShelf || here.length === total ? `${total}` : `${here.length} of ${total}`;
  // Goes through `allFilters`, so the labels keep that order whatever order they were pressed in.
  const slice = allFilters.filter(({ key }) => filters.includes(key)).map(({ label }) => label);
  // Either part may be false or missing and is dropped before joining. Folder “Ads” with the
  // pinned filter reads “Ads, Pinned”; the filter alone reads “Pinned”, without “All projects”.
  const title = pick
    ? ['Add a project']
    : [folder?.name ?? (archivedShown ? 'Archived' : slice.length === 0 && 'All projects'), ...slice];
  return (
    <div
      ref={grid}
      data-projects-grid
      className="fixed inset-0 z-(--layer-peek) flex bg-ground text-ink"
      onKeyDown={(event) => {
        // An Escape that something inside has already used, and marked as handled, does not close
        // the whole grid as well.
        if (event.key === 'Escape' && !event.defaultPrevented) closeGrid();
      }}
    >
      <GridSide
        listed={listed}
        working={working}
        search={search}
        toCards={() => grid.current!.querySelector<HTMLElement>('[data-session-tile]')?.focus()}
      />
      <main className="relative flex min-w-0 flex-1 flex-col px-7 narrow:px-[22px]">
        <header className="drag-region clear-of-buttons-right flex h-[60px] flex-none items-center gap-2">
          {folder && !pick && (
            <>
              <Button kind="plain" className="no-drag" onClick={() => useGrid.setState({ folder: null })}>
                All projects
              </Button>
              <span className="text-ink-3">/</span>
            </>
          )}
          <h1 className="cut-wide truncate text-title">{title.filter(Boolean).join(', ')}</h1>
          <span aria-live="polite" className="figures flex-none text-tool text-ink-3">
            {isHere && count}
          </span>
          <span className="no-drag ml-auto flex items-center gap-2">
            <DropdownMenu
              align="end"
              aria-label="Sort projects"
              trigger={
                <IconButton label="Sort projects">
                  <Icon name="sort" />
                </IconButton>
              }
            >
              <SortChoice />
            </DropdownMenu>
            <Segmented<CardLayout>
              label="Layout"
              value={layout}
              onChange={(chosen) => useGrid.setState({ layout: chosen })}
              options={[
                { value: 'grid', label: 'Grid view', icon: <Icon name="grid" size={15} /> },
                { value: 'list', label: 'List view', icon: <Icon name="list" size={15} /> },
              ]}
            />
          </span>
        </header>
        {isWide && (
          <PlaceTabs
            place={place}
            local={shown.length}
            query={asked}
            onPlace={(chosen) => useGrid.setState({ place: chosen })}
          />
        )}
        {layout === 'list' && (sections.length > 0 || hasShelf) && <ListHead />}
        <CardList
          sections={
            hasShelf && sections.length === 1 ? sections.map((one) => ({ label: 'Projects', ...one })) : sections
          }
          layout={layout}
          columns="grid-cols-[repeat(auto-fill,minmax(200px,1fr))]"
          toSearch={toSearch}
          onPick={
            pick &&
            ((project) => {
              // Answer first, close second. `closeGrid` answers a pick that is still waiting with
              // null, so the other way round the chosen project would be lost.
              pick(project);
              closeGrid();
            })
          }
          below={isWide && <CloudPlaceList place={place} query={asked} layout={layout} />}
        >
          {hasShelf && <FolderShelf folders={folders} projects={listed} layout={layout} />}
          {at === 'ready' && isHere && sections.length === 0 && !hasShelf && (
            <p className="pt-4 text-body text-ink-2">
              {emptyWords({ isNarrowed, archivedShown, folder, query: asked })}
            </p>
          )}
        </CardList>
        {!pick && <PicksBar order={listed} />}
      </main>
    </div>
  );
}

/**
 * Names the columns of the list layout. It is hidden from screen readers and drawn only when
 * sections or the shelf stand below it.
 */
function ListHead() {
  return (
    <div aria-hidden className="flex h-7 flex-none items-center gap-3 px-1.5 text-tool text-ink-3">
      <span className="flex-1">Name</span>
      {['Format', 'Created', 'Last edited'].map((column) => (
        <span key={column} className="w-24 flex-none">
          {column}
        </span>
      ))}
    </div>
  );
}

interface Emptiness {
  isNarrowed: boolean;
  archivedShown: boolean;
  folder: unknown;
  query: string;
}

/**
 * The first reason that applies wins: words, then filters, then the folder, then the archive. A
 * search without a match inside a folder therefore speaks of the search, and the second sentence
 * is reached only when filters alone narrow.
 */
function emptyWords({ archivedShown, folder, isNarrowed, query }: Emptiness): string {
  if (query.trim()) return `No project is called “${query.trim()}”.`;
  if (isNarrowed) return 'No project is like that. Take a filter away to see more.';
  if (folder) return 'Nothing in this folder yet. Drag projects onto it.';
  return archivedShown ? 'Projects that you archive rest here.' : 'Your films will stand here.';
}
