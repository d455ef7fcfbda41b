/** Frames per second as a fraction: 30/1, 30000/1001, 25/2. */
export interface FrameRate {
  num: number;
  den: number;
}

/**
 * The order matters: tried as a plain decimal first, 29.97 would become 2997/100.
 */
export function toRational(rate: number): FrameRate {
  const whole = Math.round(rate);
  // NaN and infinity leave here too, as their own numerator over 1.
  if (!Number.isFinite(rate) || Math.abs(rate - whole) < 1e-6) return { num: whole, den: 1 };

  // The broadcast rates are written with two or three decimals: 29.97 stands for 30000/1001.
  const broadcast = Math.round(rate * 1.001);
  // For 29.97, `broadcast` is 30 and 30000/1001 lies within 0.00004. Without the test above 0, a
  // rate of 0.001 would become 0.
  if (broadcast > 0 && Math.abs(rate - (broadcast * 1000) / 1001) < 0.0015) return { num: broadcast * 1000, den: 1001 };

  // Beyond six decimals the rate is rounded.
  const decimals = Math.min(String(rate).split('.')[1]?.length ?? 0, 6);
  const scale = 10 ** decimals;
  const scaled = Math.round(rate * scale);
  // 30.5 gives 305 over 10, divisor 5, so 61/2.
  const divisor = greatestCommonDivisor(scaled, scale);
  return { num: scaled / divisor, den: scale / divisor };
}

/** As command lines take it: 30, or "30000/1001". */
export function fpsOperand(rate: number): number | string {
  const { num, den } = toRational(rate);
  return den === 1 ? num : `${num}/${den}`;
}

export function sameRate(a: FrameRate, b: FrameRate): boolean {
  // Multiplying crosswise avoids division, so 60/2 equals 30/1 exactly.
  return a.num * b.den === b.num * a.den;
}

export function rateLabel(rate: number): string {
  const { num, den } = toRational(rate);
  return String(Math.round((num / den) * 1000) / 1000);
}

export const CLOUD_RATES = [24, 25, 30, 60];
export const CLOUD_FPS_TEXT = 'Cloud renders at 24, 25, 30 or 60 fps';

/** The rate if the cloud renders it. */
export function cloudFps(rate: number): number | undefined {
  const { num, den } = toRational(rate);
  // A rate such as 29.97 is refused, not rounded to 30.
  return den === 1 && CLOUD_RATES.includes(num) ? num : undefined;
}

function greatestCommonDivisor(a: number, b: number): number {
  return b === 0 ? a : greatestCommonDivisor(b, a % b);
}
