import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { PromptTemplate } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { isARoll, type FeedItem } from '../feed/feedItem.ts';

const MOST = 24;

/** What a launch video can move like: the templates, then the best pieces of motion. */
export function motionsIn(library: { moments: readonly Moment[]; templates: readonly PromptTemplate[] }): FeedItem[] {
  const moments = library.moments
    .filter((moment) => !isARoll(moment))
    .toSorted((one, other) => (one.rank ?? Infinity) - (other.rank ?? Infinity) || 0);
  return [...library.templates.map((template) => ({ template })), ...moments.map((moment) => ({ moment }))].slice(
    0,
    MOST,
  );
}
