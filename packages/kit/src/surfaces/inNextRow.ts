type Corner = Pick<DOMRect, 'left' | 'top'>;

/** The place of the tile of the nearest row above or below that stands closest to the one at `from`; -1 when there is no such row. */
export function inNextRow(tiles: readonly Corner[], from: Corner, isUp: boolean): number {
  const away = ({ top }: Corner) => (isUp ? from.top - top : top - from.top);
  const row = Math.min(...tiles.map(away).filter((distance) => distance > 1));
  const aside = tiles.map((tile) => (away(tile) === row ? Math.abs(tile.left - from.left) : Infinity));
  const nearest = Math.min(...aside);
  return nearest === Infinity ? -1 : aside.indexOf(nearest);
}
