import type { Display } from '@vantora/shell/types.ts';
import type { PresenceSide } from '@vantora/studio-contracts/bridge/areas/presenceOverlay.ts';
import type { Bounds, Point, Size } from '@vantora/studio-contracts/units.ts';

/** The window has room for all that he may open; what he does not need is cut away. */
export const overlaySize: Size = { width: 360, height: 470 };
/** From the two edges of the window that he stands at to his middle. */
const inset = 34;
const fromScreenEdge = 16;

export interface Spot {
  /** His middle on the screen. */
  nib: Point;
  /** The work area that he was put into. */
  box: Bounds;
}

const isSame = (one: Bounds, other: Bounds) =>
  (['left', 'top', 'width', 'height'] as const).every((side) => one[side] === other[side]);
const holds = ({ height, left, top, width }: Bounds, { x, y }: Point) =>
  x >= left && x < left + width && y >= top && y < top + height;
const within = (at: number, from: number, length: number) =>
  Math.round(Math.min(Math.max(at, from + inset), from + length - inset));

/** Where the window goes, and to which side it opens: always into the screen. Without a spot he stands at its foot. */
export function placeOverlay(saved: Spot | undefined, displays: readonly Display[]) {
  const areas = displays.map(({ workArea }) => workArea);
  const primary = displays.find((display) => display.primary)?.workArea ?? areas[0];
  const known =
    saved && (areas.find((area) => isSame(area, saved.box)) ?? areas.find((area) => holds(area, saved.nib)));
  const box = known ?? primary;
  if (!box) return undefined;
  const corner = {
    x: box.left + box.width - inset - fromScreenEdge,
    y: box.top + box.height - inset - fromScreenEdge,
  };
  // A screen that is gone takes nothing with it: he stands as he stood, on another.
  const moved = saved && {
    x: box.left + ((saved.nib.x - saved.box.left) / saved.box.width) * box.width,
    y: box.top + ((saved.nib.y - saved.box.top) / saved.box.height) * box.height,
  };
  const wanted = (known ? saved?.nib : moved) ?? corner;
  const nib = { x: within(wanted.x, box.left, box.width), y: within(wanted.y, box.top, box.height) };
  const side: PresenceSide = {
    x: nib.x > box.left + box.width / 2 ? 'left' : 'right',
    y: nib.y > box.top + box.height / 2 ? 'up' : 'down',
  };
  return {
    at: {
      left: side.x === 'right' ? nib.x - inset : nib.x + inset - overlaySize.width,
      top: side.y === 'down' ? nib.y - inset : nib.y + inset - overlaySize.height,
    },
    side,
    spot: { nib, box },
  };
}

/** His middle, from where his window stands. */
export const nibOf = ({ left, top }: Pick<Bounds, 'left' | 'top'>, side: PresenceSide): Point => ({
  x: side.x === 'right' ? left + inset : left + overlaySize.width - inset,
  y: side.y === 'down' ? top + inset : top + overlaySize.height - inset,
});
