/** How the browser's compressor bends levels, so that what it adds of its own can be taken back, and a film does the same. */

interface Compression {
  /** Decibels; the bend lies between `threshold` and `threshold + knee`. */
  threshold: number;
  knee: number;
  ratio: number;
}

const decibels = (value: number) => 10 ** (value / 20);
const inDecibels = (gain: number) => 20 * Math.log10(gain);

/** Decibels that it takes from the loudest sound there can be; never above 0. */
export function takenAtFullLevel({ threshold, knee, ratio }: Compression): number {
  if (ratio <= 1 || threshold >= 0) return 0;
  const [from, to] = [decibels(threshold), decibels(threshold + knee)];
  const bent = (level: number, sharpness: number) =>
    level < from ? level : from + (1 - Math.exp(-sharpness * (level - from))) / sharpness;
  const slope = (sharpness: number) =>
    inDecibels(bent(to * 1.001, sharpness) / bent(to, sharpness)) / inDecibels(1.001);
  // The bend ends where it is as flat as the line behind it.
  let [softest, sharpest] = [0.1, 10_000];
  let sharpness = 5;
  for (let step = 0; step < 15; step += 1) {
    if (slope(sharpness) < 1 / ratio) sharpest = sharpness;
    else softest = sharpness;
    sharpness = Math.sqrt(softest * sharpest);
  }
  return threshold + knee < 0
    ? inDecibels(bent(to, sharpness)) - (threshold + knee) / ratio
    : inDecibels(bent(1, sharpness));
}
