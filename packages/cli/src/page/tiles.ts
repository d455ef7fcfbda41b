/** A part of the picture, in its pixels. */
export interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

export interface Tile extends Box {
  /** What is drawn for it: more than itself where it needs its neighbours. Those on its left and above are done by then. */
  drawn: Box;
}

/** Tiles of this size stay below that of a layer which the browser keeps and uses again. */
const TILE_PIXELS = 480 * 480;
/** The more square, the fewer of them an element lies in. */
const SIDE = Math.sqrt(TILE_PIXELS);

/**
 * Cuts a picture into tiles. What filters the picture behind it, in one of the `glass` boxes, takes for each pixel from others
 * in the box, as far away as `reach`.
 */
export function tilesOf(width: number, height: number, glass: readonly Box[], reach: number): Tile[] {
  const inside = glass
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
    tiles.push(...cells({ left: 0, top: done, right: width, bottom: band.top }), ...panes(band, Math.ceil(reach)));
    tiles.push(...cells({ ...band, left: 0, right: band.left }), ...cells({ ...band, left: band.right, right: width }));
    done = band.bottom;
  }
  return [...tiles, ...cells({ left: 0, top: done, right: width, bottom: height })];
}

/** Boxes that share rows become one. From the top down. */
function bandsOf(boxes: Box[]): Box[] {
  const bands: Box[] = [];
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

function cells({ left, top, right, bottom }: Box): Tile[] {
  if (right <= left || bottom <= top) return [];
  const across = Math.ceil((right - left) / Math.ceil((right - left) / SIDE));
  const down = Math.ceil((bottom - top) / Math.ceil(((bottom - top) * across) / TILE_PIXELS));
  const tiles: Tile[] = [];
  for (let y = top; y < bottom; y += down) {
    for (let x = left; x < right; x += across) {
      const cell = { left: x, top: y, right: Math.min(right, x + across), bottom: Math.min(bottom, y + down) };
      tiles.push({ ...cell, drawn: cell });
    }
  }
  return tiles;
}

/** Cuts a band of glass from side to side, unless so much would be drawn twice that nothing is won. */
function panes(band: Box, reach: number): Tile[] {
  // The browser takes as much again around what it filters.
  const most = Math.floor(TILE_PIXELS / (band.bottom - band.top + 2 * reach)) - 4 * reach;
  const width = band.right - band.left;
  if (!(most > 2 * reach)) return [{ ...band, drawn: band }];
  const across = Math.ceil(width / Math.ceil(width / most));
  return Array.from({ length: Math.ceil(width / across) }, (_, at) => {
    const left = band.left + at * across;
    const right = Math.min(band.right, left + across);
    const drawn = { ...band, left: Math.max(band.left, left - reach), right: Math.min(band.right, right + reach) };
    return { ...band, left, right, drawn };
  });
}
