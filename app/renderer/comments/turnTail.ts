import type { Box } from '@vantora/studio-contracts/units.ts';

/** Screen pixels: farther away it points at nothing. */
const FARTHEST = 48;
const CORNER = 18;

/** Turns the tail of a box, where it has one, to what the box is about. Both from the same corner. */
export function turnTail(own: HTMLElement, about: Box | null): void {
  const tail = own.querySelector<HTMLElement>('[data-composer-tail]');
  if (!tail) return;
  const { offsetHeight: height, offsetLeft: left, offsetTop: top, offsetWidth: width } = own;
  const place = about && tailPlace({ x: left, y: top, width, height }, about);
  tail.dataset.side = place?.side ?? 'none';
  const along = place ? `${place.along}px` : '';
  const isUpright = place?.side === 'top' || place?.side === 'bottom';
  Object.assign(tail.style, { left: isUpright ? along : '', top: isUpright ? '' : along });
}

/** The side of a box that faces a thing, and how far along it their common stretch has its middle. */
export function tailPlace(box: Box, about: Box): { side: string; along: number } | null {
  const gaps = {
    top: box.y - about.y - about.height,
    bottom: about.y - box.y - box.height,
    left: box.x - about.x - about.width,
    right: about.x - box.x - box.width,
  };
  const [side, gap] = Object.entries(gaps).reduce((one, other) => (other[1] > one[1] ? other : one));
  const [axis, length] = side === 'top' || side === 'bottom' ? (['x', 'width'] as const) : (['y', 'height'] as const);
  const from = Math.max(box[axis], about[axis]);
  const to = Math.min(box[axis] + box[length], about[axis] + about[length]);
  if (gap < 0 || gap > FARTHEST || from >= to) return null;
  const middle = (from + to) / 2 - box[axis];
  return { side, along: Math.max(CORNER, Math.min(middle, box[length] - CORNER)) };
}
