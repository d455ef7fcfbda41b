/*
 * Narrows the feed to what fits the filter and, when nothing is left, finds the one change that
 * helps most. The hook reads the filter and the known colours, and `narrow` applies kind, part and
 * shape through itemsOf, then colour, then words. whatWouldHelp runs `narrow` again with one
 * condition lifted at a time.
 */
import { useDeferredValue, useMemo } from 'react';
import { posterOf, type FeedItem } from '../feedItem.ts';
import { chosenWords, everything, findItems, itemsOf } from '../feedSections.ts';
import { useFeedFilter, type FeedFilter } from './feedFilter.ts';
import { posterColours } from './posterColours.data.ts';
import { usePosterColours } from './posterColours.ts';

type Colours = ReturnType<typeof usePosterColours.getState>['found'];

/**
 * One fixed map, so that without a picked colour the selector returns the same reference and newly
 * found colours do not narrow the feed again.
 */
const noColours: Colours = new Map();

/** The ideas that the filter leaves. `name` tells one choice from the next; nothing while everything is shown. */
export function useNarrowed(all: readonly FeedItem[]) {
  const { colour, kind, part, shape, words } = useFeedFilter();
  // The field keeps up with the hand, the wall comes after.
  const searched = useDeferredValue(words.trim());
  const colours = usePosterColours(({ found }) => (colour ? found : noColours));
  return useMemo(() => {
    const filter = { colour, kind, part, shape, words: searched };
    const isNarrowed = kind !== everything.kind || [colour, shape, searched].some(Boolean);
    const items = narrow(all, filter, colours);
    return {
      items,
      name: isNarrowed ? Object.values(filter).join(' ') : undefined,
      hint: isNarrowed && items.length === 0 ? whatWouldHelp(all, filter, colours) : undefined,
    };
  }, [all, colour, colours, kind, part, searched, shape]);
}

function narrow(all: readonly FeedItem[], filter: FeedFilter, colours: Colours): FeedItem[] {
  const items = itemsOf(all, filter);
  const { colour, words } = filter;
  // While a colour is picked, ideas whose poster has no known colour yet are left out; they join
  // as the map fills.
  return findItems(colour ? items.filter((item) => colours.get(posterOf(item) ?? '') === colour) : items, words);
}

/** The one change that brings the most ideas back. */
function whatWouldHelp(all: readonly FeedItem[], filter: FeedFilter, colours: Colours) {
  const { colour, words } = filter;
  // Each `without` is a patch laid over the filter, so lifting one condition leaves the others in
  // force.
  const picks = [
    ...chosenWords(filter),
    ...(colour ? [{ name: `Colour: ${posterColours[colour].title}`, without: { colour: undefined } }] : []),
  ].map(({ name, without }) => ({ without, say: (count: number) => `Remove “${name}” to see ${count}.` }));
  const changes = [
    ...picks,
    ...(words ? [{ without: { words: '' }, say: (count: number) => `Clear the words to see ${count}.` }] : []),
  ].map(({ say, without }) => {
    // A full pass over all ideas for each condition, which is why the hook asks for a hint only
    // when the result is empty.
    const count = narrow(all, { ...filter, ...without }, colours).length;
    return { count, without, sentence: say(count) };
  });
  // If lifting the colour brings 12 and clearing the words 3, the colour is named. Ties keep the
  // order above, with the words last; undefined if no single change helps.
  return changes.filter(({ count }) => count > 0).toSorted((a, b) => b.count - a.count)[0];
}
