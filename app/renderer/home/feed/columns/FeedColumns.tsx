/*
 * Lays cards out in columns and keeps only a part of them in the document. The measured width and
 * the items give the layout, the scroll position gives the view, and from both each column gets
 * the cells that exist and those whose cards are drawn. One key, `held`, names the card with the
 * focus for all columns: it keeps that card drawn and is where the arrow keys start. Undrawn cells
 * and gaps that receive the focus pass it on through `enter`, so the keyboard also reaches what
 * was skipped.
 */
import { focusableIn } from '@vantora/kit/surfaces/focusableIn.ts';
import { memo, useMemo, useRef, useState, type FocusEvent, type KeyboardEvent, type ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { useWidth } from '../../../frame/useWidth.ts';
import { cellsBetween, GAP, layOutColumns, type CellRange, type FeedColumn, type WallCell } from './layOutColumns.ts';
import { useKeptScroll, type ScrollPlace } from './useKeptScroll.ts';

interface FeedColumnsProps<Item> {
  items: readonly Item[];
  /** What scrolls them; other things may stand above them there. */
  scroller: HTMLElement;
  /** Where the person was is kept under this name, for as long as the page lives. */
  place?: ScrollPlace;
  cellOf: (item: Item) => WallCell;
  /** Draws a card that fills its cell. The same function until something about the cards changes. */
  children: (item: Item) => ReactNode;
}

/** A wall of cards of many heights. Only those around the part on the screen are there; what is skipped keeps its room. */
export function FeedColumns<Item>({ cellOf, children, items, place, scroller }: FeedColumnsProps<Item>) {
  const wall = useRef<HTMLDivElement>(null);
  const width = useWidth(wall);
  // Until a width is measured there is no layout, and the wall is an empty element. A `cellOf`
  // made anew at each render would lay everything out again each time.
  const layout = useMemo(() => (width > 0 ? layOutColumns(items, width, cellOf) : undefined), [cellOf, items, width]);
  const view = useKeptScroll({ layout, place, scroller, wall });
  const [held, setHeld] = useState<string | null>(null);

  /** Draws a card, wherever it lies, and puts the focus into it. */
  function enter(key: string, end: 'first' | 'last') {
    // The card must be in the document before it can take the focus, so React has to render now
    // and not after the handler.
    flushSync(() => setHeld(key));
    // A key may hold quotes or backslashes, which would break the selector.
    const cell = wall.current!.querySelector<HTMLElement>(`[data-feed-key="${CSS.escape(key)}"]`);
    const stops = cell ? focusableIn(cell) : [];
    stops.at(end === 'first' ? 0 : -1)?.focus();
  }

  function goByArrow(event: KeyboardEvent) {
    if (event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    // Keys come from inside the wall, and nothing is in it before there is a layout.
    const { columns } = layout!;
    // With no card held, `from` is -1 and `cells` is empty, so each target below comes out
    // undefined.
    const from = columns.findIndex(({ cells }) => cells.some(({ key }) => key === held));
    const cells = columns[from]?.cells ?? [];
    const at = cells.findIndex(({ key }) => key === held);
    // Asks the other column for its cells from the middle of this card on, and takes the first. A
    // card at 100 with a height of 200 asks from 200 on.
    const beside = (column: FeedColumn | undefined) =>
      column && cells[at] && column.cells[cellsBetween(column, cells[at].top + cells[at].height / 2, Infinity).start];
    const targets: Record<string, () => FeedColumn['cells'][number] | undefined> = {
      ArrowDown: () => cells[at + 1],
      ArrowUp: () => cells[at - 1],
      ArrowRight: () => beside(columns[from + 1]),
      ArrowLeft: () => beside(columns[from - 1]),
    };
    const target = Object.hasOwn(targets, event.key) ? targets[event.key]!() : undefined;
    if (!target) return;
    // Only once there is a card to go to; at the rim of the wall the arrow keeps its usual effect.
    event.preventDefault();
    enter(target.key, 'first');
  }

  // With a height of 800 and a view from 1000 to 1800, cards are drawn for 200 to 2600, and cells
  // are there for -600 to 3400.
  return (
    <div
      ref={wall}
      className="flex"
      style={{ gap: GAP }}
      onKeyDown={goByArrow}
      onFocus={({ target }) => {
        // A gap lies in no such cell, so it leaves `held` to `enter`.
        const key = (target as HTMLElement).closest<HTMLElement>('[data-feed-mounted="true"]')?.dataset.feedKey;
        if (key !== undefined) setHeld(key);
      }}
      onBlur={({ currentTarget, relatedTarget }) => {
        // Focus that moves from card to card stays inside the wall and must not let go of the held
        // one.
        if (!currentTarget.contains(relatedTarget)) setHeld(null);
      }}
    >
      {layout?.columns.map((column, index) => (
        <Column
          // Columns have no name but their place.
          key={index}
          column={column}
          near={cellsBetween(column, view.top - 2 * view.height, view.bottom + 2 * view.height)}
          mounted={cellsBetween(column, view.top - view.height, view.bottom + view.height)}
          held={held}
          onEnter={enter}
          card={children}
        />
      ))}
    </div>
  );
}

interface ColumnProps<Item> {
  column: FeedColumn<Item>;
  /** Cells that are there, and those of them whose cards are drawn. */
  near: CellRange;
  mounted: CellRange;
  /** The card with the focus: it stays, wherever the wall is scrolled to. */
  held: string | null;
  onEnter: (key: string, end: 'first' | 'last') => void;
  card: (item: Item) => ReactNode;
}

function Column<Item>({ card, column: { cells, height }, held, mounted, near, onEnter }: ColumnProps<Item>) {
  const heldAt = held === null ? -1 : cells.findIndex(({ key }) => key === held);
  const isNear = (at: number) => at >= near.start && at < near.end;
  // Scrolled out of `near`, the held card gets a range of its own; within `near` that would draw
  // it twice.
  const own = heldAt >= 0 && !isNear(heldAt) ? { start: heldAt, end: heldAt + 1 } : undefined;
  // Tab follows the order in the document, so the ranges have to stand in the order of their
  // cells.
  const ranges = [near, ...(own ? [own] : [])].toSorted((a, b) => a.start - b.start);

  // One gap before each range and one after the last. Of 100 cells, with 40 to 60 near and the
  // card at 5 held, the gaps are 0 to 5, 6 to 40 and 60 to 100.
  const gaps = [...ranges, { start: cells.length, end: cells.length }].map((range, place) => ({
    start: ranges[place - 1]?.end ?? 0,
    end: range.start,
  }));
  const gap = ({ end, start }: CellRange, place: number) => {
    const [first, last] = [cells[start], cells[end - 1]];
    // Nothing was skipped here, as at the top of a wall that has not been scrolled.
    if (end <= start || !first || !last) return null;
    return (
      <li
        key={place === ranges.length ? 'gap-end' : `gap-${place}`}
        data-feed-spacer
        tabIndex={0}
        aria-label={`${end - start} skipped cards`}
        onFocus={(event) => (comesFromBelow(event) ? onEnter(last.key, 'last') : onEnter(first.key, 'first'))}
        className="absolute inset-x-0 outline-none"
        style={{ top: first.top, height: last.top + last.height - first.top }}
      />
    );
  };
  // Its cells are placed absolutely and give the list no height, so the layout has to.
  return (
    <ul data-riff-column className="relative min-w-0 flex-1" style={{ height }}>
      {ranges.map(({ end, start }, place) => [
        gap(gaps[place]!, place),
        cells.slice(start, end).map(({ height: tall, item, key, name, top }, index) => {
          // `index` counts within the range, while `heldAt` and `mounted` count within the column.
          const at = start + index;
          const isMounted = at === heldAt || (at >= mounted.start && at < mounted.end);
          return (
            <li
              key={key}
              data-feed-cell
              data-feed-key={key}
              data-feed-mounted={isMounted}
              {...(!isMounted && {
                tabIndex: 0,
                'aria-label': name,
                onFocus: (event) => onEnter(key, comesFromBelow(event) ? 'last' : 'first'),
              })}
              className="absolute inset-x-0 outline-none contain-strict"
              style={{ top, height: tall }}
            >
              {isMounted && <Card item={item} draw={card as (item: unknown) => ReactNode} />}
            </li>
          );
        }),
      ])}
      {gap(gaps.at(-1)!, ranges.length)}
    </ul>
  );
}

/**
 * Scrolling changes the ranges but neither the item nor `draw`, so cards already drawn are left
 * alone.
 */
const Card = memo(function Card({ draw, item }: { item: unknown; draw: (item: unknown) => ReactNode }) {
  return draw(item);
});

/**
 * True when the focus leaves a node further down in the document, as with Shift and Tab. Without a
 * related node it counts as coming from above.
 */
const comesFromBelow = ({ currentTarget, relatedTarget }: FocusEvent) =>
  relatedTarget instanceof Node &&
  (currentTarget.compareDocumentPosition(relatedTarget) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
