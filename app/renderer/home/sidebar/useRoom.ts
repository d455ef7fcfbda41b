import { useLayoutEffect, useState } from 'react';

/** Pixels of a row with the gap below it. */
const ROW = 33;

/** How many rows fit into the list below its headings; `headings` changes whenever they do. */
export function useRoom(list: HTMLElement | null, headings: string): number {
  const [room, setRoom] = useState(12);
  useLayoutEffect(() => {
    if (!list) return undefined;
    const measure = () => {
      // While it is not laid out, it keeps what it had.
      if (list.getClientRects().length === 0) return;
      const above = [...list.querySelectorAll<HTMLElement>('[data-list-header]')];
      const free = above.reduce((left, { offsetHeight }) => left - offsetHeight, list.clientHeight);
      setRoom(Math.max(0, Math.floor((free + 1) / ROW)));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(list);
    return () => observer.disconnect();
  }, [headings, list]);
  return room;
}
