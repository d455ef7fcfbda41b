import { bell, transform } from '@vantora/words/sound/fourier.ts';

const size = 2048;
/** So many stretches tell what a voice sounds like; more would only hold up the process. */
const most = 250;
const silent = 1e-5;
const edge = 2 ** (1 / 6);

/** How loud a voice is in each band, in decibels, over the moments in which it is heard. */
export function bandLevels(
  samples: Float32Array,
  { bands, rate }: { bands: readonly number[]; rate: number },
): number[] {
  const starts = Array.from({ length: Math.floor(samples.length / size) }, (_, at) => at * size).filter((start) => {
    let sum = 0;
    for (let at = start; at < start + size; at++) sum += samples[at]! ** 2;
    return sum / size > silent;
  });
  const every = Math.max(1, Math.ceil(starts.length / most));
  const heard = starts.filter((_, at) => at % every === 0);
  const weights = bell(size);
  const power = new Float64Array(size / 2 + 1);
  for (const start of heard) {
    const real = Float64Array.from(weights, (weight, at) => weight * samples[start + at]!);
    const imaginary = new Float64Array(size);
    transform(real, imaginary);
    for (let bin = 0; bin < power.length; bin++) power[bin]! += real[bin]! ** 2 + imaginary[bin]! ** 2;
  }
  return bands.map((hertz) => {
    const [from, to] = [Math.ceil(((hertz / edge) * size) / rate), Math.floor((hertz * edge * size) / rate)];
    const bins = power.subarray(from, to + 1);
    const sum = bins.reduce((all, one) => all + one, 0);
    return 10 * Math.log10(sum / Math.max(1, bins.length) / Math.max(1, heard.length) + 1e-20);
  });
}
