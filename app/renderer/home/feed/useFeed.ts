import { useMemo, useState } from 'react';
import { useFlag } from '../../frame/flags.ts';
import { useLibrary } from './momentsStore.ts';
import { mixFeed } from './order/feedForMode.ts';
import { isShown, orderMoments, today } from './order/orderMoments.ts';
import { rankByTaste } from './order/rankByTaste.ts';
import { rankedMix } from './order/rankedMix.ts';
import { readTaste } from './taste.ts';

/** The library in the order in which this person sees it today. `owner` stands for them in counts. */
export function useFeed() {
  const { moments, templates } = useLibrary();
  const goesByTaste = useFlag('desktop-taste-feed');
  const comesRanked = useFlag('desktop-feed-rank');
  // Neither midnight nor what the person takes moves anything below their hands.
  const [day] = useState(today);
  const [taste] = useState(readTaste);
  return useMemo(() => {
    const owner = taste.seed;
    if (comesRanked) {
      const items = rankedMix(moments.filter(isShown), templates, `${day}|${owner}`);
      return { items, personalized: false, owner };
    }
    const ordered = orderMoments(moments, day);
    const ranked = goesByTaste ? rankByTaste(ordered, taste, day) : undefined;
    return { items: mixFeed(ranked ?? ordered, templates), personalized: ranked !== undefined, owner };
  }, [comesRanked, day, goesByTaste, moments, taste, templates]);
}
