/*
 * Reads each item's span on the whole clock and works out where it starts and ends in a film with
 * the given clock, and which cut, if any, each edge falls in. The items stay untouched: the answer
 * maps each item object to its new place.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { SAME_MOMENT } from '@vantora/studio-contracts/words/wordTime.ts';
import { tidy, type Clock, type Cut } from './hiddenTime.ts';
import type { Item } from './openTimeline.ts';

export interface Placed {
  item: Item;
  start: Seconds;
  end: Seconds | null;
  startCut?: Cut | undefined;
  endCut?: Cut | undefined;
  /** Nothing of it is left in the film. */
  isOut: boolean;
}

/** Where everything is in a film that leaves out what `clock` does. */
export function placeItems(items: readonly Item[], clock: Clock): Map<Item, Placed> {
  const places = items.map((item): Placed => {
    const start = clock.filmStart(item.whole.from);
    const end = item.whole.to === null ? null : clock.filmEnd(item.whole.to);
    // An item with no end is never out, and a very short one only if its start lies in a cut.
    const isOut = start.cut !== undefined && end !== null && end.at - start.at <= SAME_MOMENT;
    return {
      item,
      start: tidy(start.at),
      end: end && tidy(end.at),
      startCut: start.cut,
      endCut: end?.cut,
      isOut,
    };
  });
  return new Map(places.map((place) => [place.item, place]));
}
