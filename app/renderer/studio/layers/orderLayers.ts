interface Row {
  /** Each stands before what lies in it. */
  depth: number;
  zIndex: number;
}

/** Layers in the page's order, as one sees them: the one in front first, each followed by what lies in it. */
export function orderLayers<Layer extends Row>(rows: readonly Layer[]): Layer[] {
  const [first] = rows;
  if (!first || rows.some(({ depth }) => depth < first.depth)) return [...rows];
  const starts = rows.flatMap(({ depth }, at) => (depth === first.depth ? [at] : []));
  const groups = starts.map((start, place) => ({ place, rows: rows.slice(start, starts[place + 1]) }));
  return groups
    .toSorted((one, other) => other.rows[0]!.zIndex - one.rows[0]!.zIndex || other.place - one.place)
    .flatMap(({ rows: [top, ...below] }) => [top!, ...orderLayers(below)]);
}
