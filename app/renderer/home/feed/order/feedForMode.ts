import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { MomentRole } from '@vantora/studio-contracts/moments/momentRoles.data.ts';
import type { PromptTemplate } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { isARoll, type FeedItem } from '../feedItem.ts';

export type FeedMode = 'all' | 'new' | 'motion' | 'a-roll';

const newForMs = 7 * 86_400_000;

/** Those that came last, as long as they are not nearly all of the library. */
export function newMoments(moments: readonly Moment[]): Moment[] {
  const newest = moments.reduce((latest, { added = 0 }) => Math.max(latest, added), 0);
  const fresh = moments.filter(({ added = 0 }) => added > newest - newForMs);
  return fresh.length <= moments.length / 4 ? fresh : [];
}

export function feedForMode(moments: readonly Moment[], mode: FeedMode, role: MomentRole | 'all' = 'all'): Moment[] {
  const footage = moments.filter(isARoll);
  const motion = moments.filter((moment) => !isARoll(moment));
  switch (mode) {
    case 'new':
      return newMoments(moments);
    case 'motion':
      return role === 'all' ? motion : motion.filter((moment) => moment.role === role);
    case 'a-roll':
      return footage;
    case 'all':
      return putBetween(motion, footage, { first: 1, every: 5 });
  }
}

/** The ideas of Home: after every fourth moment a template. */
export function mixFeed(moments: readonly Moment[], templates: readonly PromptTemplate[]): FeedItem[] {
  const asIdeas = feedForMode(moments, 'all').map((moment): FeedItem => ({ moment }));
  return putBetween(
    asIdeas,
    templates.map((template) => ({ template })),
    { first: 3, every: 4 },
  );
}

/** Puts one of `others` behind the item at `first` and at every so many after it; what is left over comes last. */
function putBetween<Item>(items: Item[], others: Item[], { first, every }: { first: number; every: number }): Item[] {
  const left = [...others];
  const mixed = items.flatMap((item, place) =>
    place % every === first % every && place >= first ? [item, ...left.splice(0, 1)] : [item],
  );
  return [...mixed, ...left];
}
