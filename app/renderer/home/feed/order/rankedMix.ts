/*
 * Builds the feed for moments that are already ranked. The new ones are taken out and put in front
 * without templates; the rest is divided into motion, which is spread by role, and footage, and
 * both go through `mixFeed`. The seed decides every shuffle, so the same input gives the same
 * feed.
 */
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { PromptTemplate } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { hashText } from '@vantora/studio-contracts/hashText.ts';
import { itemKey, isARoll, type FeedItem } from '../feedItem.ts';
import { mixFeed, newMoments } from './feedForMode.ts';
import { shuffled, shuffledInBatches } from './orderMoments.ts';

/** For moments that come in this person's order: new ones first, then every kind spread evenly over the whole feed. */
export function rankedMix(moments: readonly Moment[], templates: readonly PromptTemplate[], seed: string): FeedItem[] {
  // Empty when the new ones are more than a quarter of the library; then all moments go through
  // the spread.
  const fresh = new Set(newMoments(moments));
  const others = moments.filter((moment) => !fresh.has(moment));
  const spread = spreadByRole(
    others.filter((moment) => !isARoll(moment)),
    seed,
  );
  return [
    ...shuffled(
      [...fresh].map((moment): FeedItem => ({ moment })),
      seed,
      itemKey,
    ),
    ...mixFeed([...spread, ...others.filter(isARoll)], templates),
  ];
}

function spreadByRole(moments: readonly Moment[], seed: string): Moment[] {
  return [...new Set(moments.map(({ role }) => role))]
    .flatMap((role) => {
      const group = moments.filter((moment) => moment.role === role);
      const offset = hashText(`${role}${seed}`) / 2 ** 32;
      // Shuffling in batches keeps the twelve with the most adds ahead of the next twelve.
      const heaviest = group.toSorted((a, b) => (b.adds ?? 0) - (a.adds ?? 0));
      // Places are fractions of the feed, so groups of different sizes interleave. With an offset
      // of 0.5, a group of four lands at 0.125, 0.375, 0.625 and 0.875, and a group of two at 0.25
      // and 0.75.
      return shuffledInBatches(heaviest, seed).map((moment, place) => ({
        moment,
        place: (place + offset) / group.length,
      }));
    })
    .toSorted((a, b) => a.place - b.place)
    .map(({ moment }) => moment);
}
