import { useEffect, useState, type RefObject } from 'react';
import { CHAT_FOLLOW_RESUMED } from './reveal.ts';

/** Cards that are drawn at first, and that come with each look further. */
const batch = 12;
/** Beyond these, the older ones leave again once the person is back at the end. */
const mostKept = 40;

/** `from`: the first card that is drawn; null: the latest ones. `end`: the one after the last; null: all to the end. */
interface CardWindow {
  from: number | null;
  end: number | null;
}

const latest: CardWindow = { from: null, end: null };

/** Which of a chat's cards are drawn. `selected`: the place of one that has to be among them. */
export function useCardWindow(list: RefObject<HTMLElement | null>, count: number, selected: number) {
  const [{ end, from }, setWindow] = useState(latest);
  const [seen, setSeen] = useState(-1);
  const to = Math.min(end ?? count, count);
  const first = Math.max(0, Math.min(from ?? Infinity, to - batch));
  // A new card does not push the oldest out from under somebody who reads it.
  if (from === null && count > 0) setWindow({ from: first, end });
  if (selected !== seen) {
    setSeen(selected);
    const around = {
      from: Math.max(0, selected - batch / 2),
      end: selected + batch < count ? selected + batch / 2 : null,
    };
    if (selected >= 0 && (selected < first || selected >= to)) setWindow(around);
  }

  const isLarge = end !== null || to - first > mostKept;
  useEffect(() => {
    const element = list.current!;
    const shrink = () => isLarge && setWindow(latest);
    if (end === null && element.hasAttribute('data-following')) shrink();
    element.addEventListener(CHAT_FOLLOW_RESUMED, shrink);
    return () => element.removeEventListener(CHAT_FOLLOW_RESUMED, shrink);
  }, [end, isLarge, list]);

  return {
    from: first,
    to,
    earlier: () => setWindow({ from: Math.max(0, first - batch), end }),
    later: () => setWindow({ from: first, end: to + batch < count ? to + batch : null }),
  };
}
