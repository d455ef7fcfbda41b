/** What the person can choose for the way between two keyframes. A curve's handles are where the editor begins. */
export const easeModes = {
  curve: { label: 'Curve', usual: 'power2.inOut' },
  spring: { label: 'Spring', usual: 'spring(0.35)' },
  wiggle: { label: 'Wiggle', usual: 'wiggle(4, easeOut)' },
} as const;
/**
 * Follows the keys above, so a mode added there is allowed here at once.
 */
export type EaseMode = keyof typeof easeModes;

/**
 * The two control points of a cubic Bézier curve from 0, 0 to 1, 1. The heights may leave that
 * range: Overshoot goes up to 1.27 and Wind up down to -0.28.
 */
export type Handles = readonly [x1: number, y1: number, x2: number, y2: number];

/**
 * The usual ease of each mode is also among these, spelled the same. Handles belong to curves, but
 * Hold is a curve without them, so whoever reads them must allow for undefined. The type does not
 * tie a mode to its kind of ease; that is kept by hand.
 */
export const easePresets: readonly { mode: EaseMode; ease: string; label: string; handles?: Handles }[] = [
  { mode: 'curve', ease: 'none', label: 'Even', handles: [0.33, 0.33, 0.67, 0.67] },
  { mode: 'curve', ease: 'power2.in', label: 'Soft start', handles: [0.55, 0.06, 0.68, 0.19] },
  { mode: 'curve', ease: 'power2.out', label: 'Soft end', handles: [0.22, 0.61, 0.36, 1] },
  { mode: 'curve', ease: 'power2.inOut', label: 'Both', handles: [0.65, 0.05, 0.36, 1] },
  { mode: 'curve', ease: 'power4.out', label: 'Rush in', handles: [0.17, 0.84, 0.44, 1] },
  { mode: 'curve', ease: 'back.out(1.7)', label: 'Overshoot', handles: [0.18, 0.89, 0.32, 1.27] },
  { mode: 'curve', ease: 'back.in(1.7)', label: 'Wind up', handles: [0.6, -0.28, 0.74, 0.05] },
  { mode: 'curve', ease: 'hold', label: 'Hold' },
  { mode: 'spring', ease: 'spring(0)', label: 'Calm' },
  { mode: 'spring', ease: 'spring(0.2)', label: 'Firm' },
  { mode: 'spring', ease: 'spring(0.35)', label: 'Lively' },
  { mode: 'spring', ease: 'spring(0.6)', label: 'Bouncy' },
  { mode: 'wiggle', ease: 'wiggle(4, easeOut)', label: 'Shake' },
  { mode: 'wiggle', ease: 'wiggle(8, easeOut)', label: 'Rattle' },
  { mode: 'wiggle', ease: 'wiggle(3, easeInOut)', label: 'Sway' },
  { mode: 'wiggle', ease: 'wiggle(5, anticipate)', label: 'Shiver' },
];
