import { watchSeen } from '../../frame/watchSeen.ts';
import { noteSeen } from './unseen.ts';

/** Follows which moments the person sees; `onSeen` hears whenever there are any. Answers the stop. */
export function countSeen(feed: HTMLElement, onSeen: () => void): () => void {
  return watchSeen(feed, '[data-clip-card^="moment:"]', (cards) => {
    noteSeen(cards.map((card) => card.dataset.clipCard!.slice('moment:'.length)));
    onSeen();
  });
}

/** The person has seen the feed in its order. `personalized`: their taste has a say in it. */
export function tellExposure(owner: string, personalized: boolean): void {
  desktop.moments
    .exposed(owner, personalized)
    .catch((failure: unknown) => console.warn('[feed] exposure not counted:', failure));
}
