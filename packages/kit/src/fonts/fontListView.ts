import type { FontChoice, FontRow } from './fontPickerRows.ts';

/** px; headings and options alike, so that a row's place follows from its number. */
export const rowHeight = 28;
const viewHeight = 320;
const overscan = 4;

/** The rows to draw at a scroll position. */
export function visibleRows(scrollTop: number, count: number): { from: number; to: number } {
  const from = Math.max(0, Math.floor(scrollTop / rowHeight) - overscan);
  return { from, to: Math.min(count, from + Math.ceil(viewHeight / rowHeight) + 12) };
}

/** The scroll position that shows a row whole, moved as little as can be. */
export function revealRow(scrollTop: number, row: number, height: number): number {
  const [top, bottom] = [row * rowHeight, (row + 1) * rowHeight];
  if (bottom > scrollTop + height) return bottom - height;
  return Math.min(scrollTop, top);
}

/** Which rows are options, in their order. */
export function optionRows(rows: readonly FontRow[]): { row: number; choice: FontChoice }[] {
  return rows.flatMap((choice, row) => (typeof choice === 'string' ? [] : [{ row, choice }]));
}

type Step = (now: number, last: number) => number;
const page = Math.floor(viewHeight / rowHeight) - 1;

/** Where a key leads among the options. Below 0: back to the search field. */
export const fontListSteps: Record<string, Step> = {
  ArrowDown: (now, last) => Math.min(last, now + 1),
  ArrowUp: (now) => now - 1,
  PageDown: (now, last) => Math.min(last, now + page),
  PageUp: (now) => Math.max(0, now - page),
  Home: () => 0,
  End: (_now, last) => last,
};
