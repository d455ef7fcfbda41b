import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { useCallback, useEffect, useMemo, useState, type ComponentProps } from 'react';
import { useIdeaPreview } from '../../composer/ideas/useIdeaPreview.tsx';
import type { HomeFeed } from '../../frame/screens/appParts.ts';
import { BannerArea } from '../banners/BannerArea.tsx';
import { letCardsPass } from '../wall/letCardsPass.ts';
import { FeedCard, hasCaption } from './cards/FeedCard.tsx';
import { FeedColumns } from './columns/FeedColumns.tsx';
import { countSeen } from './countSeen.ts';
import { clearFeedFilter, useFeedFilter } from './feedFilter.ts';
import { ideaOf, itemKey, type FeedItem } from './feedItem.ts';
import { everything, findItems, itemsOf } from './feedSections.ts';
import { FilterBar, FilterButton } from './FilterBar.tsx';
import { readLibrary, useLibrary } from './momentsStore.ts';
import { newMoments } from './order/feedForMode.ts';
import { promptMomentOf } from './promptMomentOf.ts';
import { useFeed } from './useFeed.ts';

/** Ideas to begin from: a wall of pieces of films. A press puts one into the prompt. */
export function MomentsFeed({ alone, live, prompt }: ComponentProps<HomeFeed['Feed']>) {
  const { moments, state } = useLibrary();
  const { items: all, owner, personalized } = useFeed();
  const { isOpen, kind, part, shape, words } = useFeedFilter();
  const isNarrowed = kind !== everything.kind || shape !== undefined || words.trim() !== '';
  const items = useMemo(() => findItems(itemsOf(all, { kind, part, shape }), words), [all, kind, part, shape, words]);
  const fresh = useMemo(() => new Set(newMoments(moments)), [moments]);
  const [scroller, setScroller] = useState<HTMLElement | null>(null);

  const add = useCallback(
    ({ moment, template }: FeedItem) =>
      moment ? prompt.remixMoment(promptMomentOf(moment)) : prompt.pickTemplate(template),
    [prompt],
  );
  const preview = useIdeaPreview(
    useMemo(() => items.map(ideaOf), [items]),
    {
      actionOf: ({ key }) => ({ run: () => add(items.find((item) => itemKey(item) === key)!) }),
    },
  );
  const { open } = preview;
  useEffect(
    () => (scroller ? countSeen(scroller, { owner, personalized }) : undefined),
    [owner, personalized, scroller],
  );
  const card = useCallback(
    (item: FeedItem) => (
      <FeedCard item={item} isNew={item.moment && fresh.has(item.moment)} onAdd={add} onOpen={open} />
    ),
    [add, fresh, open],
  );
  return (
    <section
      ref={setScroller}
      data-riff-feed
      data-near-scroll
      aria-label="Inspiration"
      tabIndex={-1}
      onScroll={({ currentTarget }) => letCardsPass(currentTarget)}
      className="min-h-0 flex-1 overflow-y-auto overscroll-contain pb-7 outline-none [overflow-anchor:none] [scrollbar-width:none] data-scrolls:*:pointer-events-none"
    >
      {alone && <BannerArea live={live} prompt={prompt} />}
      {alone && (
        <div className="mb-2.5 flex h-8 items-center justify-between">
          <h2 className="text-body font-strong">Inspiration</h2>
          <FilterButton />
        </div>
      )}
      {state.at === 'failed' && (
        <p data-moments-failed role="alert" className="pb-3 text-body text-failed">
          {state.sentence} <TextButton onClick={() => void readLibrary()}>Try again</TextButton>
        </p>
      )}
      {isOpen && <FilterBar items={all} found={items.length} />}
      {isNarrowed && items.length === 0 && (
        <p role="status" className="text-body text-ink-2">
          Nothing matches these words and filters. <TextButton onClick={clearFeedFilter}>Show all ideas</TextButton>
        </p>
      )}
      {scroller && (
        <FeedColumns
          // What is found begins at its top; everything is where it was left.
          key={isNarrowed ? `${kind} ${part} ${shape} ${words}` : 'everything'}
          items={items}
          scroller={scroller}
          {...(!isNarrowed && { place: 'riff' })}
          hasCaption={hasCaption}
        >
          {card}
        </FeedColumns>
      )}
      {preview.layer}
    </section>
  );
}
