/*
 * Draws a row of media tools and, while a search is open, a search field under it. Import and
 * search report to the parent through props, whereas the folder view is read from and written to a
 * shared store. The parent holds the search words, and these also decide whether the field is
 * there, so no separate open flag has to be kept in step.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { SearchField } from '@vantora/kit/controls/SearchField.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useRef } from 'react';
import { MakeMedia } from '../../making/MakeMedia.tsx';
import { FilterMenu, SortMenu, type ArrangeProps } from './ArrangeMenus.tsx';
import { useShelfView } from './shelfView.ts';

interface ShelfToolbarProps extends ArrangeProps {
  project: { id: string; path: Folder };
  importing: boolean;
  onImport: () => void;
  /** Null: nothing is looked for. */
  search: string | null;
  /**
   * An empty string means an open field with nothing typed, null a closed one, so a plain truth
   * test would mix up the two.
   */
  onSearch: (words: string | null) => void;
}

/**
 * `arrange` gathers the props not named here and goes whole to both menus, which are left out when
 * there are no items.
 */
export function ShelfToolbar({ importing, onImport, onSearch, project, search, ...arrange }: ShelfToolbarProps) {
  const opener = useRef<HTMLButtonElement>(null);
  // The button turns 'folders' into 'all', and whatever else is set into 'folders'.
  const inFolders = useShelfView(({ view }) => view === 'folders');
  return (
    <>
      <div data-shelf-toolbar className="flex h-9 flex-none items-center gap-px pr-2 pl-2.5">
        <Button
          kind="line"
          size="tool"
          icon={<Icon name="plus" size={14} />}
          busy={importing}
          onClick={onImport}
          className="px-2!"
        >
          {importing ? 'Importing' : 'Import'}
        </Button>
        <MakeMedia project={project} />
        <span className="flex-1" />
        <IconButton
          ref={opener}
          size="tool"
          label="Search media"
          on={search !== null}
          onClick={() => onSearch(search === null ? '' : null)}
        >
          <Icon name="search" size={15} />
        </IconButton>
        <IconButton
          size="tool"
          label="Show folders"
          on={inFolders}
          onClick={() => useShelfView.setState({ view: inFolders ? 'all' : 'folders' })}
        >
          <Icon name="folder" size={15} />
        </IconButton>
        {arrange.items.length > 0 && (
          <>
            <FilterMenu {...arrange} />
            <SortMenu {...arrange} />
          </>
        )}
      </div>
      {search !== null && (
        <SearchField
          autoFocus
          size="tool"
          aria-label="Search media"
          placeholder="Search"
          value={search}
          onSearch={onSearch}
          opened={{ by: opener, onClose: () => onSearch(null) }}
          className="mx-2.5 mb-1.5 flex-none"
        />
      )}
    </>
  );
}
