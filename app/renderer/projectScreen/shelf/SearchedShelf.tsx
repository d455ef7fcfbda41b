/*
 * Lays out a search field, a row of filter chips and a scrolling list, for a shelf that does its
 * own finding. The words, the chosen kind and the results belong to the caller. This component
 * only passes changes on, and scrolls the list to its top before each one.
 */
import { SearchField } from '@vantora/kit/controls/SearchField.tsx';
import { FilterChips } from '@vantora/kit/pieces/FilterChips.tsx';
import { useRef, type ComponentProps, type ReactNode } from 'react';

interface SearchedShelfProps<Kind extends string> {
  /**
   * Only 'ready' allows typing and shows the chips. 'loading' also marks the shelf as busy, and
   * the children are drawn in all three states.
   */
  at: 'loading' | 'failed' | 'ready';
  search: { label: string; placeholder: string; words: string; onSearch: (words: string) => void };
  kinds: ComponentProps<typeof FilterChips<Kind>>;
  children: ReactNode;
}

/** Things to choose from, found by their words and their kind. What is found begins at the top. */
export function SearchedShelf<Kind extends string>({ at, children, kinds, search }: SearchedShelfProps<Kind>) {
  const list = useRef<HTMLDivElement>(null);
  // The list is drawn whatever `at` is, so the ref is set by the time a search or a chip calls
  // this.
  const fromTop = () => list.current!.scrollTo(0, 0);
  return (
    <div className="flex min-h-0 flex-1 flex-col" aria-busy={at === 'loading'}>
      <SearchField
        size="tool"
        aria-label={search.label}
        placeholder={search.placeholder}
        disabled={at !== 'ready'}
        value={search.words}
        onSearch={(words) => {
          fromTop();
          search.onSearch(words);
        }}
        className="mx-2.5 my-1 flex-none"
      />
      {at === 'ready' && (
        <div className="flex-none px-2.5 pt-0.5 pb-1.5">
          <FilterChips
            {...kinds}
            onChoose={(kind) => {
              fromTop();
              kinds.onChoose(kind);
            }}
          />
        </div>
      )}
      <div ref={list} className="min-h-0 flex-1 overflow-y-auto pr-3 pb-2 pl-2.5">
        {children}
      </div>
    </div>
  );
}
