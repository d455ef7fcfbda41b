/*
 * Draws the page where the library and the saves are browsed: a header with the count and, where
 * there is a library, two tabs, then the filter row, the scrolling wall and the filter panel. What
 * is shown comes from useWalls, while tab, picks, words and the panel's open state live in the
 * useInspirationsView store. The filter row, the panel and the line for no matches change the
 * filter through changeFilter. The scrolling element is kept in state, because both walls take it
 * as a prop and are drawn once it exists.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useRef, useState } from 'react';
import { FolderChips } from '../../inspirations/folders/FolderChips.tsx';
import { useSaved } from '../../inspirations/savedStore.ts';
import { tellSearched } from '../feed/MomentsFeed.tsx';
import type { WallFilter } from '../feed/narrow/feedFilter.ts';
import { FilterPanel } from '../feed/narrow/FilterPanel.tsx';
import { LibraryWallFilters } from '../feed/narrow/LibraryWallFilters.tsx';
import { NoMatchesLine } from '../feed/narrow/NoMatches.tsx';
import { useFilterPanelWidth } from '../feed/narrow/useFilterPanelWidth.ts';
import { HomeFrame } from '../HomeFrame.tsx';
import { addIdea, addReference, addSaved } from './addToPrompt.ts';
import { openFolder, useInspirationsView, type InspirationsTab } from './inspirationsView.ts';
import { LibraryWall } from './LibraryWall.tsx';
import { usePendingSaves } from './pendingSaves.ts';
import { SavedEmpty } from './SavedEmpty.tsx';
import { SavedWall } from './SavedWall.tsx';
import { useLinkPaste } from './saveLink.ts';
import { useWallFileDrop } from './saveVideo.ts';
import { useWalls } from './useWalls.ts';
import { WallTop } from './WallTop.tsx';

/**
 * The order of the entries is the order of the tabs, since the tab list is drawn from
 * Object.entries. The Record type makes the compiler ask for an entry when InspirationsTab gains a
 * value.
 */
const tabs: Record<InspirationsTab, { label: string; noun: string }> = {
  library: { label: 'Library', noun: 'inspirations' },
  saved: { label: 'Saved', noun: 'saves' },
};
/** From here on the folders are out of sight. */
const SCROLLED = 150;

/**
 * Empties arrived before the filter changes, so a save that was shown despite the old filter is
 * judged by the new one like its neighbours. setState merges, so fields left out of changed keep
 * their values: a change of picks leaves the words alone.
 */
function changeFilter(changed: Partial<WallFilter>) {
  usePendingSaves.setState({ arrived: [] });
  useInspirationsView.setState(changed);
}
/**
 * Empties the words and leaves the picks as they are.
 */
const clearWords = () => changeFilter({ query: '' });

/** The maker's library, where there is one, and what the person keeps to make films from. */
export function InspirationsPage() {
  const { folder, hasLibrary, isEmpty, isHidden, library, saved, shown, tab } = useWalls();
  const { panelOpen, picks, query } = useInspirationsView();
  const { folders, inspirations } = useSaved();
  const width = useFilterPanelWidth();
  // Kept so that focus can return to this button when the panel closes itself.
  const filterButton = useRef<HTMLButtonElement>(null);
  const paste = useLinkPaste(folder);
  // The target is spread on the scroller for the saved tab when the page is not empty. On an empty
  // page SavedEmpty has a drop target of its own inside the scroller, and two nested ones would
  // both see the same drop.
  const { over, target } = useWallFileDrop(folder);
  // Names one wall, such as "library/null" or "saved/Cats". It is also the key of the scroller, so
  // a change of tab or folder mounts a new element that starts at the top.
  const place = `${tab}/${folder}`;
  // State and not a ref, as the walls need another render once the element is there. When place
  // changes, React hands over null for the old element and then the new one, so a wall does not
  // keep a scroller that has left the page.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  // Holds the place that was scrolled past the limit, or an empty string. With "saved/Cats"
  // stored, opening the folder "Dogs" makes place "saved/Dogs", the two differ, and the floating
  // folders go away without a reset.
  const [scrolled, setScrolled] = useState('');
  // Props that the line for no matches and the filter panel share, so both show the same picks and
  // change them in the same way.
  const line = {
    view: shown.view,
    picks,
    onPicks: (next: typeof picks) => changeFilter({ picks: next }),
  };

  // Asks for the looks just when the panel is about to open; closing it needs none. The test reads
  // panelOpen as it was at this render, before the store is turned over.
  function togglePanel() {
    if (!panelOpen) shown.readLooks();
    width.animate();
    useInspirationsView.setState({ panelOpen: !panelOpen });
  }
  return (
    <HomeFrame>
      <section aria-label="Inspirations" className="flex min-w-0 flex-1 flex-col px-7 narrow:px-[22px]">
        <header className="drag-region clear-of-buttons-right flex h-[60px] flex-none items-center gap-2.5">
          <h1 className="cut-wide text-title">Inspirations</h1>
          <span aria-live="polite" className="figures text-tool text-ink-3">
            {shown.view.count.toLocaleString('en-US')}
          </span>
          {hasLibrary && (
            <span className="no-drag ml-3">
              <TabList
                label="Inspirations"
                value={tab}
                onChange={(next: InspirationsTab) => useInspirationsView.setState({ tab: next })}
              >
                {Object.entries(tabs).map(([id, { label }]) => (
                  <Tab key={id} value={id} className="h-[30px]! px-3! text-body!">
                    {label}
                  </Tab>
                ))}
              </TabList>
            </span>
          )}
        </header>
        {!isEmpty && (
          <div className="flex-none pb-4">
            <LibraryWallFilters
              filter={{ picks, query }}
              onFilter={changeFilter}
              view={shown.view}
              noun={tabs[tab].noun}
              readLooks={shown.readLooks}
              onSearched={tellSearched}
              onPaste={tab === 'saved' ? paste : undefined}
              hasPanel={panelOpen}
            >
              <IconButton
                ref={filterButton}
                label="All filters"
                on={panelOpen}
                className="ml-auto"
                onClick={togglePanel}
              >
                <Icon name="filter" />
              </IconButton>
            </LibraryWallFilters>
          </div>
        )}
        <div ref={width.container} className="flex min-h-0 flex-1">
          <div className="relative flex min-w-0 flex-1 flex-col">
            {scrolled === place && folders.length > 0 && (
              <div
                data-floating-folders
                className="absolute inset-x-0 top-0 z-1 mx-auto w-fit max-w-full rounded-panel bg-raised p-1 shadow-pop"
              >
                <FolderChips
                  saved={inspirations}
                  folders={folders}
                  open={tab === 'saved' ? folder : null}
                  onOpen={openFolder}
                />
              </div>
            )}
            <div
              key={place}
              ref={setScroller}
              {...(tab === 'saved' && !isEmpty && target)}
              data-over={over ? '' : undefined}
              data-near-scroll
              {...(hasLibrary && { role: 'tabpanel', 'aria-label': tabs[tab].label })}
              onScroll={({ currentTarget: { scrollTop } }) => setScrolled(scrollTop > SCROLLED ? place : '')}
              className="-mx-1 -mt-1 min-h-0 flex-1 overflow-y-auto overscroll-contain rounded-panel px-1 pt-1 pb-7 [overflow-anchor:none] [scrollbar-gutter:stable] data-over:bg-hover"
            >
              {isEmpty ? <SavedEmpty folder={folder} onAdd={addIdea} /> : <WallTop tab={tab} folder={folder} />}
              {!isEmpty && isHidden && <NoMatchesLine {...line} onClearWords={clearWords} />}
              {scroller && tab === 'library' && (
                <LibraryWall
                  items={library.items}
                  name={library.name}
                  scroller={scroller}
                  onAdd={addIdea}
                  onCut={addReference}
                />
              )}
              {scroller && tab === 'saved' && !isEmpty && (
                <SavedWall folder={folder} keep={saved.view.keep} scroller={scroller} onAdd={addSaved} />
              )}
            </div>
          </div>
          {!isEmpty && (
            <FilterPanel
              {...line}
              width={width}
              isOpen={panelOpen}
              onClearWords={clearWords}
              onClose={() => {
                useInspirationsView.setState({ panelOpen: false });
                // The control that closed the panel sits inside it, so focus is moved back to the
                // button that opens it; keyboard users would otherwise lose their place.
                filterButton.current?.focus();
              }}
            />
          )}
        </div>
      </section>
    </HomeFrame>
  );
}
