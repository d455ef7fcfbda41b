import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import { hashText } from '@vantora/studio-contracts/hashText.ts';

/** What is shuffled together: the better ones stay in front. */
const batchSize = 12;
const dayMs = 86_400_000;

const byNumber = (read: (moment: Moment) => number) => (a: Moment, b: Moment) => read(a) - read(b) || 0;
const orders = [
  byNumber(({ featured }) => (featured ? 0 : 1)),
  // What can be made again by an agent is worth more than what can only be looked at.
  byNumber(({ bundle }) => (bundle ? 0 : 1)),
  byNumber(({ rank = Number.MAX_VALUE }) => rank),
  byNumber(({ adds = 0 }) => -adds),
];

export const today = (): string => new Date().toISOString().slice(0, 10);

/** The same for one seed, another one for the next. */
export function shuffled<Item>(items: readonly Item[], seed: string, keyOf: (item: Item) => string): Item[] {
  const rolls = new Map(items.map((item) => [item, hashText(`${seed}|${keyOf(item)}`)]));
  return items.toSorted((a, b) => rolls.get(a)! - rolls.get(b)!);
}

export function shuffledInBatches(moments: readonly Moment[], seed: string): Moment[] {
  const starts = Array.from({ length: Math.ceil(moments.length / batchSize) }, (_, batch) => batch * batchSize);
  return starts.flatMap((start) => shuffled(moments.slice(start, start + batchSize), seed, ({ id }) => id));
}

/** Featured moments keep their places in front, in every order. */
export const isPinned = ({ featured }: Moment): boolean => featured === true;

/** What nobody stands behind is not shown. */
export const isShown = ({ role, x }: Moment): boolean => x !== undefined || role === 'a-roll';

/** The library as a day shows it: what came last is in front, and no two days are alike. */
export function orderMoments(moments: readonly Moment[], day = today()): Moment[] {
  const shown = moments
    .filter(isShown)
    .toSorted((a, b) => orders.reduce((difference, order) => difference || order(a, b), 0));
  const dayOf = ({ added = 0 }: Moment) => Math.floor(added / dayMs);
  const others = shown.filter((moment) => !isPinned(moment));
  const newestFirst = [...new Set(others.map(dayOf))].toSorted((a, b) => b - a);
  return [
    ...shown.filter(isPinned),
    ...newestFirst.flatMap((arrival) =>
      shuffledInBatches(
        others.filter((moment) => dayOf(moment) === arrival),
        day,
      ),
    ),
  ];
}
