/*
 * Draws the scrolling wall of ideas for Home. The feed's items are narrowed by the shared filter,
 * and what is left goes both to the preview and to the columns. The section element is kept in
 * state, not in a ref: the columns and the count of seen cards can begin only once it is there,
 * and setting it draws again. Whether it begins on a card or in the preview, adding an item to the
 * prompt runs through one callback.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { useCallback, useEffect, useMemo, useRef, useState, type ComponentProps } from 'react';
import { useIdeaPreview } from '../../composer/ideas/useIdeaPreview.tsx';
import { useFlag } from '../../frame/flags.ts';
import { track } from '../../frame/reports.ts';
import type { HomeFeed } from '../../frame/screens/appParts.ts';
import { BannerArea } from '../banners/BannerArea.tsx';
import { letCardsPass } from '../wall/letCardsPass.ts';
import { FeedCard, feedCell } from './cards/FeedCard.tsx';
import { FeedColumns } from './columns/FeedColumns.tsx';
import { countSeen, tellExposure } from './countSeen.ts';
import { FeedHead } from './FeedHead.tsx';
import { ideaOf, itemKey, type FeedItem } from './feedItem.ts';
import { readLibrary, useLibrary } from './momentsStore.ts';
import { showOnly, useFeedFilter } from './narrow/feedFilter.ts';
import { LibraryWallFilters } from './narrow/LibraryWallFilters.tsx';
import { NoMatchesLine } from './narrow/NoMatches.tsx';
import { useNarrowedFeed } from './narrow/useWallView.ts';
import { newMoments } from './order/feedForMode.ts';
import { promptMomentOf } from '../../inspirations/promptMomentOf.ts';
import { useFeed } from './useFeed.ts';

/**
 * Tells only whether something was found, not what was searched for.
 */
export const tellSearched = (found: boolean) => track(`inspirations_search_used:${found ? 'yes' : 'no'}`);

/** Ideas to begin from: a wall of pieces of films. A press puts one into the prompt. */
export function MomentsFeed({ alone, live, prompt }: ComponentProps<HomeFeed['Feed']>) {
  const { moments, state } = useLibrary();
  const { items: all, owner, personalized } = useFeed();
  const filter = useFeedFilter();
  const canSearch = useFlag('desktop-foryou-search');
  // `all` is kept beside the narrowed `items`: it tells a feed that has nothing yet from a filter
  // that leaves nothing.
  const { items, name, readLooks, view } = useNarrowedFeed(all, filter);
  // The set compares by identity, so a copy of a moment would not count as new.
  const fresh = useMemo(() => new Set(newMoments(moments)), [moments]);
  const [scroller, setScroller] = useState<HTMLElement | null>(null);

  // An item with a moment is remixed; otherwise its template is picked. The function changes only
  // with `prompt`, which helps `card` below to stay the same.
  const add = useCallback(
    ({ moment, template }: FeedItem) =>
      moment ? prompt.remixMoment(promptMomentOf(moment)) : prompt.pickTemplate(template),
    [prompt],
  );
  const preview = useIdeaPreview(
    useMemo(() => items.map(ideaOf), [items]),
    {
      // The preview hands back an idea, so its item is looked up by key when the action runs. The
      // key has to belong to one of the `items`.
      actionOf: ({ key }) => ({ run: () => add(items.find((item) => itemKey(item) === key)!) }),
    },
  );
  // Taken out by itself, so that `card` depends on this function and not on the whole preview
  // object.
  const { open } = preview;
  // Outlives the effect below, which starts over when the owner or the scroller changes. So the
  // exposure is told at most once while the feed stays mounted.
  const isExposed = useRef(false);
  // What `countSeen` answers is the effect's cleanup: it runs before a new start, when the feed is
  // no longer live, and when it goes away.
  useEffect(() => {
    if (!scroller || !live) return undefined;
    return countSeen(scroller, () => {
      if (!isExposed.current) tellExposure(owner, personalized);
      isExposed.current = true;
    });
  }, [live, owner, personalized, scroller]);
  // A new function here draws every mounted card again, so it may change only with what the cards
  // use.
  const card = useCallback(
    (item: FeedItem) => (
      <FeedCard
        item={item}
        from="home"
        isNew={item.moment && fresh.has(item.moment)}
        onAdd={add}
        onCut={prompt.add}
        onOpen={open}
        onSection={(section) => showOnly({ kind: ['Templates'], part: [section] })}
      />
    ),
    [add, fresh, open, prompt],
  );
  // The notices above the columns do not shut each other out: when reading fails, cards that are
  // already there still stand below the message. The filters need at least one item in the whole
  // feed, not in the narrowed one, or they would vanish as soon as nothing matched.
  return (
    <section
      ref={setScroller}
      data-riff-feed
      data-near-scroll
      data-filters={filter.isOpen || undefined}
      aria-label="Inspiration"
      tabIndex={-1}
      onScroll={({ currentTarget }) => letCardsPass(currentTarget)}
      className="min-h-0 flex-1 overflow-y-auto overscroll-contain pb-7 outline-none [overflow-anchor:none] [scrollbar-width:none] data-filters:scroll-pt-32 data-scrolls:*:pointer-events-none"
    >
      {alone && <BannerArea live={live} peek prompt={prompt} />}
      {alone && <FeedHead />}
      {state.at === 'failed' && (
        <p data-moments-failed role="alert" className="pb-3 text-body text-failed">
          {state.sentence} <TextButton onClick={() => void readLibrary()}>Try again</TextButton>
        </p>
      )}
      {filter.isOpen && all.length > 0 && (
        <div data-foryou-filters className="sticky top-0 z-1 bg-ground pt-1 pb-2.5">
          <LibraryWallFilters
            filter={filter}
            onFilter={(changed) => useFeedFilter.setState(changed)}
            view={view}
            noun="cards"
            readLooks={readLooks}
            onSearched={canSearch ? tellSearched : undefined}
          />
        </div>
      )}
      {name !== undefined && items.length === 0 && (
        <NoMatchesLine
          view={view}
          picks={filter.picks}
          onPicks={(picks) => useFeedFilter.setState({ picks })}
          onClearWords={canSearch ? () => useFeedFilter.setState({ query: '' }) : undefined}
        />
      )}
      {state.at === 'reading' && all.length === 0 && <ComingCards />}
      {scroller && (
        <FeedColumns
          // What is found begins at its top; everything is where it was left.
          key={name ?? 'everything'}
          items={items}
          scroller={scroller}
          {...(name === undefined && { place: 'riff' })}
          cellOf={feedCell}
        >
          {card}
        </FeedColumns>
      )}
      {preview.layer}
    </section>
  );
}

/** One row, as wide as the cards will be. */
function ComingCards() {
  // Only the first row has a height. Where four cards fit side by side, the other four of the
  // eight fall into a row of height 0 and are cut off.
  return (
    <div
      role="status"
      aria-label="Loading ideas"
      className="grid auto-rows-[0] grid-cols-[repeat(auto-fill,minmax(190px,1fr))] grid-rows-[auto] gap-x-3 overflow-hidden"
    >
      {Array.from({ length: 8 }, (_, place) => (
        <Shimmer key={place} className="aspect-video rounded-panel" />
      ))}
    </div>
  );
}
