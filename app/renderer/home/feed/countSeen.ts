import { watchSeen } from '../../frame/watchSeen.ts';
import { noteSeen } from './unseen.ts';

interface Exposure {
  owner: string;
  /** The person's taste has a say in the order. */
  personalized: boolean;
}

/** Follows which moments the person sees, and tells once that they have seen the feed in its order. Answers the stop. */
export function countSeen(feed: HTMLElement, { owner, personalized }: Exposure): () => void {
  let isTold = false;
  return watchSeen(feed, '[data-clip-card^="moment:"]', (cards) => {
    noteSeen(cards.map((card) => card.dataset.clipCard!.slice('moment:'.length)));
    if (isTold) return;
    isTold = true;
    desktop.moments
      .exposed(owner, personalized)
      .catch((failure: unknown) => console.warn('[feed] exposure not counted:', failure));
  });
}
