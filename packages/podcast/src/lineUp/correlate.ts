import { transform } from '@vantora/words/sound/fourier.ts';

const powerAbove = (size: number) => 2 ** Math.ceil(Math.log2(Math.max(2, size)));

interface Lags {
  /** How alike both are when `part` lies at that place of `whole`; places before its start come last. */
  alike: Float64Array;
}

/**
 * Where a part lies in a whole, for every place at once. `whiten`: from 0, as they are, to 1, each frequency counts alike,
 * which tells the very moment also through a room's echo. `band`: the frequencies that count, as shares of the rate.
 */
export function correlate(
  whole: ArrayLike<number>,
  part: ArrayLike<number>,
  { band: [low, high] = [0, 0.5], whiten = 0 }: { band?: [number, number]; whiten?: number } = {},
): Lags {
  const size = powerAbove(whole.length + part.length);
  // Both in one go: what comes of the one is even, of the other odd.
  const [real, imaginary] = [new Float64Array(size), new Float64Array(size)];
  real.set(whole);
  imaginary.set(part);
  transform(real, imaginary);
  const [r, i] = [new Float64Array(size), new Float64Array(size)];
  for (let k = 0; k < size; k++) {
    const frequency = Math.min(k, size - k) / size;
    if (frequency < low || frequency > high) continue;
    const other = (size - k) % size;
    const [wr, wi] = [(real[k]! + real[other]!) / 2, (imaginary[k]! - imaginary[other]!) / 2];
    const [pr, pi] = [(imaginary[k]! + imaginary[other]!) / 2, (real[other]! - real[k]!) / 2];
    // Of one times the other turned back; a transform of the turned-back product leads back to places.
    const [cr, ci] = [wr * pr + wi * pi, wi * pr - wr * pi];
    const weight = whiten ? 1 / (Math.hypot(cr, ci) + 1e-12) ** whiten : 1;
    r[k] = cr * weight;
    i[k] = -ci * weight;
  }
  transform(r, i);
  return { alike: r };
}

/** The place that stands out, between two places where it is sharp, and by how much it does. */
export function peakOf({ alike }: Lags, from: number, to: number): { at: number; score: number } {
  const valueAt = (place: number) => alike[(place + alike.length) % alike.length]!;
  let [best, sum, squares] = [from, 0, 0];
  for (let place = from; place <= to; place++) {
    const value = valueAt(place);
    if (value > valueAt(best)) best = place;
    sum += value;
    squares += value * value;
  }
  const count = to - from + 1;
  const spread = Math.sqrt(Math.max(1e-30, squares / count - (sum / count) ** 2));
  const [before, top, after] = [valueAt(best - 1), valueAt(best), valueAt(best + 1)];
  const bend = before - 2 * top + after;
  const between = bend < 0 ? (before - after) / (2 * bend) : 0;
  return { at: best + Math.max(-0.5, Math.min(0.5, between)), score: (top - sum / count) / spread };
}
