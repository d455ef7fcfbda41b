import { useVirtualizer } from '@tanstack/react-virtual';
import { useEffect, useLayoutEffect, useRef, useState, type ReactNode } from 'react';

interface Props<Item> {
  items: readonly Item[];
  keyOf: (item: Item) => string;
  /** What scrolls the list; other things may stand above it there. */
  scroller: HTMLElement | null;
  /** Pixels of a row with the gap below it, until one is there to be measured. */
  rowHeight: number;
  /** A grid, whose rows are all as high as the first. An item with `data-wide` inside has a row of its own. */
  className: string;
  /** Its name, for a list whose items are `treeitem`s. */
  tree?: string;
  children: (item: Item) => ReactNode;
}

/** The first picture has what is on the screen; what lies beyond its edges follows after this time. */
const drawnMs = 150;

/** Draws only what is near the part on the screen, in as many columns as its grid has. */
export function VirtualList<Item>({ items, keyOf, scroller, rowHeight, className, tree, children }: Props<Item>) {
  const list = useRef<HTMLUListElement>(null);
  const [grid, setGrid] = useState({ above: 0, columns: 1, rowHeight });
  const [isDrawn, setDrawn] = useState(false);
  useEffect(() => {
    const later = setTimeout(() => setDrawn(true), drawnMs);
    return () => clearTimeout(later);
  }, []);
  // oxlint-disable-next-line react/incompatible-library -- what it answers is used in here alone
  const rows = useVirtualizer({
    count: Math.ceil(items.length / grid.columns),
    getScrollElement: () => scroller,
    estimateSize: () => grid.rowHeight,
    scrollMargin: grid.above,
    overscan: isDrawn ? 6 : 0,
    // The rows beyond the edge give React the time to draw the next ones between two frames.
    useFlushSync: false,
    initialRect: { width: innerWidth, height: innerHeight },
  });

  useLayoutEffect(() => {
    const measure = () => {
      const [first] = list.current!.children;
      if (!scroller || !first) return;
      const { gridTemplateColumns, rowGap } = getComputedStyle(list.current!);
      const next = {
        above: list.current!.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop,
        columns: gridTemplateColumns.split(' ').length,
        rowHeight: first.getBoundingClientRect().height + (Number.parseFloat(rowGap) || 0),
      };
      setGrid((was) =>
        was.columns === next.columns &&
        Math.abs(was.above - next.above) < 1 &&
        Math.abs(was.rowHeight - next.rowHeight) < 0.1
          ? was
          : next,
      );
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(list.current!);
    // What stands above it may grow.
    for (const part of scroller?.children ?? []) observer.observe(part);
    return () => observer.disconnect();
  }, [scroller, items]);
  useLayoutEffect(() => rows.measure(), [rows, grid]);

  const drawn = rows.getVirtualItems();
  const [first, last] = [drawn[0], drawn.at(-1)];
  const before = first ? first.start - grid.above : 0;
  const behind = last ? rows.getTotalSize() - (last.end - grid.above) : 0;
  const start = (first?.index ?? 0) * grid.columns;
  const end = ((last?.index ?? -1) + 1) * grid.columns;
  return (
    <ul
      ref={list}
      role={tree && 'tree'}
      aria-label={tree}
      aria-multiselectable={tree ? true : undefined}
      className={className}
      style={{ paddingTop: before, paddingBottom: behind }}
    >
      {items.slice(start, end).map((item, place) => (
        <li
          key={keyOf(item)}
          {...(tree ? { role: 'none' } : { 'aria-setsize': items.length, 'aria-posinset': start + place + 1 })}
          className="min-w-0 has-data-wide:col-span-full"
        >
          {children(item)}
        </li>
      ))}
    </ul>
  );
}
