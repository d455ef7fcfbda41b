/*
 * Draws the search field and the rows of chips above the feed, and writes each choice to the feed
 * filter's store. Choosing another kind clears the part, since parts are offered per kind;
 * pressing the chosen part or shape again takes it off.
 */
import { SearchField } from '@vantora/kit/controls/SearchField.tsx';
import { FilterChips } from '@vantora/kit/pieces/FilterChips.tsx';
import { useMemo, useRef } from 'react';
import { useFlag } from '../../../frame/flags.ts';
import { track } from '../../../frame/reports.ts';
import type { FeedItem } from '../feedItem.ts';
import { feedKinds, feedShapes, itemsOf } from '../feedSections.ts';
import { ColourChips } from './ColourChips.tsx';
import { useFeedFilter } from './feedFilter.ts';

/** `items`: all there are; `found`: how many of them are left. */
export function FilterBar({ found, items }: { items: readonly FeedItem[]; found: number }) {
  const { kind, part, shape, words } = useFeedFilter();
  const canSearch = useFlag('desktop-foryou-search');
  const sections = useMemo(() => feedKinds(items), [items]);
  // Narrowed by kind and part but not by shape or words. The shape and colour rows are built from
  // this list, so they stay as they are while somebody types or picks a shape.
  const ofKind = useMemo(() => itemsOf(items, { kind, part }), [items, kind, part]);
  const allShapes = useMemo(() => feedShapes(ofKind), [ofKind]);
  const parts = sections.find(({ id }) => id === kind)?.parts ?? [];
  // The words last reported. A ref, because changing it must not draw the bar again.
  const reported = useRef('');

  /** Once for the same words. */
  function report() {
    // Submitting and then leaving the field reports once. Only the last words are remembered:
    // "logo", "title", "logo" makes three reports. What is sent says whether anything was found,
    // not the words.
    const searched = words.trim();
    if (!searched || searched === reported.current) return;
    reported.current = searched;
    track(`inspirations_search_used:${found > 0 ? 'yes' : 'no'}`);
  }
  return (
    <div data-foryou-filters className="sticky top-0 z-1 bg-ground pb-2.5">
      {canSearch && (
        <form
          className="mb-1.5"
          onBlur={report}
          onSubmit={(event) => {
            // Without this the browser would submit the form and load the page anew.
            event.preventDefault();
            report();
          }}
        >
          <SearchField
            aria-label="Search ideas"
            placeholder={`Search ${items.length} ideas`}
            value={words}
            onSearch={(next) => useFeedFilter.setState({ words: next })}
          />
        </form>
      )}
      <FilterChips
        label="Kind of idea"
        chips={sections}
        chosen={kind}
        onChoose={(id) => useFeedFilter.setState({ kind: id, part: undefined })}
      />
      {parts.length > 0 && (
        <FilterChips
          label="Part of the film"
          chips={parts}
          chosen={part ?? ''}
          onChoose={(id) => useFeedFilter.setState({ part: id === part ? undefined : id })}
        />
      )}
      {allShapes.length > 1 && (
        <FilterChips
          label="Shape"
          chips={allShapes}
          chosen={shape ?? ''}
          onChoose={(id) => useFeedFilter.setState({ shape: id === shape ? undefined : id })}
        />
      )}
      <ColourChips all={items} items={ofKind} />
    </div>
  );
}
