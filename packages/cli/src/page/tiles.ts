/** A part of the picture, in its pixels. */
export interface Tile {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

/** Tiles of this size stay below that of a layer which the browser keeps and uses again. */
const TILE_PIXELS = 1920 * 120;

/** Cuts a picture into strips, but leaves each of the `uncut` boxes in one piece. */
export function tilesOf(width: number, height: number, uncut: readonly Tile[]): Tile[] {
  const inside = uncut
    .map(({ left, top, right, bottom }) => ({
      left: Math.max(0, Math.floor(left)),
      top: Math.max(0, Math.floor(top)),
      right: Math.min(width, Math.ceil(right)),
      bottom: Math.min(height, Math.ceil(bottom)),
    }))
    .filter(({ left, top, right, bottom }) => left < right && top < bottom);
  const tiles: Tile[] = [];
  let done = 0;
  for (const band of bandsOf(inside)) {
    tiles.push(...strips({ left: 0, top: done, right: width, bottom: band.top }), band);
    tiles.push(
      ...strips({ ...band, left: 0, right: band.left }),
      ...strips({ ...band, left: band.right, right: width }),
    );
    done = band.bottom;
  }
  return [...tiles, ...strips({ left: 0, top: done, right: width, bottom: height })];
}

/** Boxes that share rows become one. From the top down. */
function bandsOf(boxes: Tile[]): Tile[] {
  const bands: Tile[] = [];
  for (const box of boxes.toSorted((one, other) => one.top - other.top)) {
    const last = bands.at(-1);
    if (!last || box.top >= last.bottom) bands.push(box);
    else {
      last.left = Math.min(last.left, box.left);
      last.right = Math.max(last.right, box.right);
      last.bottom = Math.max(last.bottom, box.bottom);
    }
  }
  return bands;
}

function strips({ left, top, right, bottom }: Tile): Tile[] {
  if (right <= left) return [];
  const rows = Math.ceil(TILE_PIXELS / (right - left));
  return Array.from({ length: Math.ceil((bottom - top) / rows) }, (_, at) => ({
    left,
    top: top + at * rows,
    right,
    bottom: Math.min(bottom, top + (at + 1) * rows),
  }));
}
