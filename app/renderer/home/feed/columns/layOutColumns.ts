/** Pixels. */
export const GAP = 12;
export const CAPTION = 22;
const narrowest = 190;

/** What the wall has to know of a card to give it its place. */
export interface WallCell {
  key: string;
  name: string;
  /** Width over height of its picture. */
  shape: number;
  /** Pixels below the picture. */
  caption: number;
}

interface PlacedItem<Item> {
  item: Item;
  key: string;
  name: string;
  top: number;
  /** With its caption, without the gap below. */
  height: number;
}

export interface FeedColumn<Item = unknown> {
  cells: readonly PlacedItem<Item>[];
  height: number;
}

export interface FeedLayout<Item = unknown> {
  columns: readonly FeedColumn<Item>[];
  columnWidth: number;
}

/**
 * Every card goes to the column that is shortest. Shapes are known before pictures arrive, so the whole feed has its final
 * heights at once and nothing moves later.
 */
export function layOutColumns<Item>(
  items: readonly Item[],
  width: number,
  cellOf: (item: Item) => WallCell,
): FeedLayout<Item> {
  const count = Math.max(2, Math.floor((width + GAP) / (narrowest + GAP)));
  const columnWidth = (width - GAP * (count - 1)) / count;
  const columns = Array.from({ length: count }, () => ({ cells: [] as PlacedItem<Item>[], height: 0 }));
  for (const item of items) {
    const column = columns.reduce((shortest, one) => (one.height < shortest.height - 1 ? one : shortest));
    const { caption, key, name, shape } = cellOf(item);
    const height = Math.round(columnWidth / shape) + caption;
    const top = column.cells.length > 0 ? column.height + GAP : 0;
    column.cells.push({ item, key, name, top, height });
    column.height = top + height;
  }
  return { columns, columnWidth };
}

export interface CellRange {
  start: number;
  end: number;
}

/** The cells that meet a band of the column, in pixels from its top. */
export function cellsBetween({ cells }: FeedColumn, from: number, to: number): CellRange {
  const start = firstWhere(cells, ({ height, top }) => top + height > from);
  return {
    start,
    end: Math.max(
      start,
      firstWhere(cells, ({ top }) => top >= to),
    ),
  };
}

/** The tests fail for all cells before some place and hold for all from there on. */
function firstWhere(cells: FeedColumn['cells'], holds: (cell: FeedColumn['cells'][number]) => boolean): number {
  let [low, high] = [0, cells.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (holds(cells[middle]!)) high = middle;
    else low = middle + 1;
  }
  return low;
}
