type Edges = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>;

/** Pixels. */
export const GUIDE = 30;
const MARGIN = 4;
const LEAST_BESIDE = 150;
const LEAST_LINE = 120;

/**
 * Where Zibbo stands to point at the send button, and where its line ends: beside the button where the foot is free, else
 * on top of it, and there without a line when that has no room. `free`: where the other things of the foot end.
 */
export function sendBandPose(target: Edges, card: Edges, free: number) {
  const room = target.left - MARGIN - GUIDE - 10 - free;
  if (room >= LEAST_BESIDE) {
    const [x, y] = [target.left - MARGIN - GUIDE, (target.top + target.bottom - GUIDE) / 2];
    return { x, y, angle: 0, onBand: false, line: { right: x - 10, middle: y + GUIDE / 2, width: room } };
  }
  const x = Math.min(target.right, card.right - 16) - GUIDE;
  const y = target.top - MARGIN - GUIDE;
  const width = x - 10 - card.left - MARGIN;
  return {
    x,
    y,
    angle: -12,
    onBand: true,
    line: width < LEAST_LINE ? null : { right: x - 10, middle: y + GUIDE / 2, width },
  };
}
