import type { Box, Point } from '@vantora/studio-contracts/units.ts';

export type Alignment = 'left' | 'center' | 'right' | 'top' | 'middle' | 'bottom' | 'across' | 'down';

/** From the first edge to the last of what all of them cover together. */
const shares: Partial<Record<Alignment, number>> = { left: 0, center: 0.5, right: 1, top: 0, middle: 0.5, bottom: 1 };

/** How far each box moves to stand in line with the others, or with equal gaps between them. */
export function alignBoxes(boxes: readonly Box[], to: Alignment): Point[] {
  const isAcross = to === 'left' || to === 'center' || to === 'right' || to === 'across';
  const spans = boxes.map(({ x, y, width, height }) => (isAcross ? { at: x, size: width } : { at: y, size: height }));
  const first = Math.min(...spans.map(({ at }) => at));
  const whole = Math.max(...spans.map(({ at, size }) => at + size)) - first;
  const share = shares[to];
  const places =
    share === undefined ? spread(spans, first, whole) : spans.map(({ size }) => first + share * (whole - size));
  return spans.map(({ at }, index) => {
    const by = Math.round((places[index]! - at) * 10) / 10;
    return isAcross ? { x: by, y: 0 } : { x: 0, y: by };
  });
}

/** Their order stays. */
function spread(spans: readonly { at: number; size: number }[], first: number, whole: number): number[] {
  const gap = (whole - spans.reduce((sum, { size }) => sum + size, 0)) / Math.max(1, spans.length - 1);
  const places: number[] = [];
  let next = first;
  for (const span of spans.toSorted((one, other) => one.at - other.at)) {
    places[spans.indexOf(span)] = next;
    next += span.size + gap;
  }
  return places;
}
