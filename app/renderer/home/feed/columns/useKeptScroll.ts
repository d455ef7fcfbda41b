import { useLayoutEffect, useRef, useState, type RefObject } from 'react';
import { cellsBetween, type FeedLayout } from './layOutColumns.ts';

/** The lists that a person comes back to: Home's feed, the library, and what they have saved. */
export type ScrollPlace = 'riff' | 'wall' | `saved:${string}`;

/** How it was when the person scrolled last. Which card was at the edge is looked up once it is asked for. */
interface Place {
  top: number;
  wallTop: number;
  height: number;
  layout: FeedLayout;
}

const places = new Map<ScrollPlace | undefined, Place>();

interface KeptScrollParts {
  layout: FeedLayout | undefined;
  place: ScrollPlace | undefined;
  scroller: HTMLElement;
  wall: RefObject<HTMLElement | null>;
}

/** The shown part of the wall, in pixels from its top and in steps, so that not every frame draws anew. */
export interface View {
  top: number;
  bottom: number;
  height: number;
}

/**
 * Follows what is shown of a wall. Whatever happens to it (another width, other cards, something above that grows, a visit
 * elsewhere), the card that was at the upper edge stays there.
 */
export function useKeptScroll({ layout, place, scroller, wall }: KeptScrollParts): View {
  const [view, setView] = useState<View>({ top: 0, bottom: innerHeight, height: innerHeight });
  const [own] = useState(() => new Map<undefined, Place>());
  const wallTop = useRef(0);
  const shownLayout = useRef<FeedLayout>(undefined);

  useLayoutEffect(() => {
    if (!layout) return;
    const kept: Map<ScrollPlace | undefined, Place> = place ? places : own;
    const height = scroller.clientHeight || 900;
    const step = height / 4;

    function look() {
      const top = Math.floor((scroller.scrollTop - wallTop.current) / step) * step;
      const next = { top, bottom: top + height + step, height };
      setView((was) => (was.top === next.top && was.height === next.height ? was : next));
    }
    function record() {
      kept.set(place, { top: scroller.scrollTop, wallTop: wallTop.current, height, layout: layout! });
      look();
    }
    /** Also when the wall itself lies lower or higher than before. */
    function restore() {
      const top = wall.current!.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop;
      const before = kept.get(place);
      const isSame = shownLayout.current === layout && Math.abs(top - wallTop.current) < 1;
      wallTop.current = top;
      shownLayout.current = layout;
      if (!isSame && before) {
        const anchor = anchorOf(before);
        const cell = anchor && topOf(layout!, anchor.key);
        const next = cell === undefined ? before.top : top + cell - anchor!.offset;
        scroller.scrollTo({ top: next, behavior: 'instant' });
      }
      // Another list begins at its own top.
      if (!before && scroller.scrollTop > 0) scroller.scrollTo({ top: 0, behavior: 'instant' });
      look();
    }

    restore();
    const observer = new ResizeObserver(restore);
    observer.observe(scroller);
    for (const part of scroller.children) observer.observe(part);
    scroller.addEventListener('scroll', record, { passive: true });
    return () => {
      observer.disconnect();
      scroller.removeEventListener('scroll', record);
    };
  }, [layout, own, place, scroller, wall]);
  return view;
}

function topOf({ columns }: FeedLayout, key: string): number | undefined {
  for (const { cells } of columns) {
    const cell = cells.find((one) => one.key === key);
    if (cell) return cell.top;
  }
  return undefined;
}

/** The card at the upper edge, and how far from it. One with the focus counts before the others in view. */
function anchorOf({ height, layout, top, wallTop }: Place): { key: string; offset: number } | undefined {
  const scrolled = top - wallTop;
  if (scrolled <= 0) return undefined;
  const focused = document.activeElement?.closest<HTMLElement>('[data-feed-key]')?.dataset.feedKey;
  const focusedTop = focused === undefined ? undefined : topOf(layout, focused);
  if (focusedTop !== undefined && focusedTop >= scrolled && focusedTop < scrolled + height)
    return { key: focused!, offset: focusedTop - scrolled };
  const atEdge = layout.columns.flatMap((column) => column.cells[cellsBetween(column, scrolled, Infinity).start] ?? []);
  const nearest = atEdge.toSorted((a, b) => Math.abs(a.top - scrolled) - Math.abs(b.top - scrolled))[0];
  return nearest && { key: nearest.key, offset: nearest.top - scrolled };
}
