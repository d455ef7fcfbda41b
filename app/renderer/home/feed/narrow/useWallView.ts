import { useDeferredValue, useMemo } from 'react';
import { useSaved, savedKey } from '../../../inspirations/savedStore.ts';
import { itemKey, posterOf, type FeedItem } from '../feedItem.ts';
import { newMoments } from '../order/feedForMode.ts';
import type { WallFilter } from './feedFilter.ts';
import { factsOfItem } from './ideaFacts.ts';
import { askForColours, useColoursOf } from './posterColours.ts';
import { wallView, type IdeaFacts } from './wallView.ts';

/** Ideas as a filter leaves them. */
export function useWallView(ideas: readonly IdeaFacts[], { picks, query }: WallFilter) {
  // The field keeps up with the hand, the wall comes after.
  const searched = useDeferredValue(query);
  return useMemo(() => wallView(ideas, searched, picks), [ideas, picks, searched]);
}

/** The library as a filter leaves it, what fits the words best first. `name` tells one choice from the next. */
export function useNarrowedFeed(all: readonly FeedItem[], filter: WallFilter) {
  const { inspirations } = useSaved();
  const colours = useColoursOf(useMemo(() => all.flatMap((item) => posterOf(item) ?? []), [all]));
  const facts = useMemo(() => {
    const savedAt = new Map(inspirations.map((saved) => [savedKey(saved), saved.savedAt]));
    const fresh = new Set<unknown>(newMoments(all.flatMap(({ moment }) => moment ?? [])));
    return all.map((item) => factsOfItem(item, { colours, fresh }, savedAt.get(itemKey(item))));
  }, [all, colours, inspirations]);
  const view = useWallView(facts, filter);
  const isNarrowed = view.words.length > 0 || Object.values(filter.picks).some((values) => values.length > 0);
  const items = useMemo(() => {
    const { keep, score } = view;
    if (!isNarrowed) return all;
    const kept = all.filter((item) => keep(itemKey(item)));
    return score ? kept.toSorted((a, b) => score(itemKey(b)) - score(itemKey(a))) : kept;
  }, [all, isNarrowed, view]);
  return {
    view,
    items,
    name: isNarrowed ? JSON.stringify([view.words, filter.picks]) : undefined,
    /** Pictures are looked at only for whoever wants to choose by colour. */
    readLooks: askForColours,
  };
}
