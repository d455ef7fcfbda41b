/**
 * Pure curves and number helpers for the guide's motion; `blended` mixes two curves into a new
 * one.
 */
export type Easing = (progress: number) => number;

/**
 * Without limits it clamps to 0 to 1, as progress needs.
 */
export const within = (value: number, least = 0, most = 1) => Math.min(most, Math.max(least, value));
export const between = (from: number, to: number, progress: number) => from + (to - from) * progress;

export const linear: Easing = (progress) => progress;
export const easeOut: Easing = (progress) => 1 - (1 - progress) ** 3;
/**
 * Both halves meet at 0.5; a quarter of the time covers 4 × 0.25³ = 0.0625 of the way.
 */
export const easeInOut: Easing = (progress) => (progress < 0.5 ? 4 * progress ** 3 : 1 - (2 - 2 * progress) ** 3 / 2);
/** Runs past its end and comes back to it. */
export const backOut =
  (overshoot: number): Easing =>
  (progress) =>
    1 + (overshoot + 1) * (progress - 1) ** 3 + overshoot * (progress - 1) ** 2;
export const blended =
  (one: Easing, other: Easing, share: number): Easing =>
  (progress) =>
    between(one(progress), other(progress), share);
