import { SearchField } from '@vantora/kit/controls/SearchField.tsx';
import { useRef, type ClipboardEventHandler, type ReactNode } from 'react';
import { AppliedFilters, WordSuggestions } from './AppliedFilters.tsx';
import { facetKeys } from './facets.data.ts';
import { FacetMenu } from './FacetMenu.tsx';
import type { WallFilter } from './feedFilter.ts';
import { optionsOf, type WallView } from './wallView.ts';

interface LibraryWallFiltersProps {
  filter: WallFilter;
  onFilter: (changed: Partial<WallFilter>) => void;
  view: WallView;
  /** What the things of the wall are called. */
  noun: string;
  /** Has the pictures looked at, for whoever wants to choose by colour. */
  readLooks: () => void;
  /** Without it nobody can search. Told once for the same words. */
  onSearched?: ((found: boolean) => void) | undefined;
  onPaste?: ClipboardEventHandler | undefined;
  /** The panel beside the wall says what is picked, and has all filters. */
  hasPanel?: boolean;
  /** Behind the menus. */
  children?: ReactNode;
}

/** Words and filters above a wall of ideas. */
export function LibraryWallFilters(props: LibraryWallFiltersProps) {
  const { children, filter, hasPanel = false, noun, onFilter, onPaste, onSearched, readLooks, view } = props;
  const { picks, query } = filter;
  const onPicks = (next: WallFilter['picks']) => onFilter({ picks: next });
  const reported = useRef('');

  function report() {
    const words = query.trim();
    if (!words || words === reported.current) return;
    reported.current = words;
    onSearched?.(view.count > 0);
  }
  const shown = facetKeys.filter(
    (key) => key === 'colour' || optionsOf(view, picks, key).length > 1 || picks[key]?.length,
  );
  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex flex-wrap items-center gap-x-2.5 gap-y-1.5">
        {onSearched && (
          <form
            className="min-w-52 flex-1"
            onBlur={report}
            onSubmit={(event) => {
              event.preventDefault();
              report();
            }}
          >
            <SearchField
              aria-label="Search moments"
              placeholder={view.everything.length > 1 ? `Search ${view.everything.length} ${noun}` : `Search ${noun}`}
              value={query}
              onPaste={onPaste}
              onSearch={(words) => onFilter({ query: words })}
            />
          </form>
        )}
        {!hasPanel && (
          // One line, also where there is little room; the focus needs some around them.
          <div className="-m-1 flex max-w-[calc(100%+8px)] flex-none overflow-x-auto p-1 [scrollbar-width:none]">
            {shown.map((key) => (
              <FacetMenu
                key={key}
                facet={key}
                view={view}
                picks={picks}
                onPicks={onPicks}
                onOpen={key === 'colour' ? readLooks : undefined}
              />
            ))}
          </div>
        )}
        {children}
      </div>
      {onSearched && (
        <WordSuggestions
          view={view}
          picks={picks}
          onPicks={onPicks}
          query={query}
          onQuery={(words) => onFilter({ query: words })}
        />
      )}
      {!hasPanel && <AppliedFilters view={view} picks={picks} onPicks={onPicks} noun={noun} />}
    </div>
  );
}
