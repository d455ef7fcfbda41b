/** Fourier transforms of pieces of a sound. One instance for each size; its answer is used again by the next call. */
export function createSpectrum(size: number) {
  const window = Float64Array.from({ length: size }, (_, i) => 0.5 - 0.5 * Math.cos((2 * Math.PI * i) / (size - 1)));
  const [cos, sin] = [Math.cos, Math.sin].map((wave) =>
    Float64Array.from({ length: size / 2 }, (_, i) => wave((-2 * Math.PI * i) / size)),
  ) as [Float64Array, Float64Array];
  const bits = Math.log2(size);
  const reversed = Uint32Array.from({ length: size }, (_, i) => {
    let turned = 0;
    for (let bit = 0; bit < bits; bit += 1) turned |= ((i >> bit) & 1) << (bits - 1 - bit);
    return turned;
  });
  const real = new Float64Array(size);
  const imaginary = new Float64Array(size);
  const power = new Float64Array(size / 2 + 1);

  /** The power of each frequency in the `size` samples from `from` on; there is silence outside the sound. */
  return (samples: ArrayLike<number>, from: number): Float64Array => {
    for (let i = 0; i < size; i += 1) {
      real[reversed[i]!] = (samples[from + i] ?? 0) * window[i]!;
      imaginary[i] = 0;
    }
    for (let half = 1; half < size; half *= 2) {
      const step = size / (half * 2);
      for (let start = 0; start < size; start += half * 2) {
        for (let i = 0; i < half; i += 1) {
          const a = start + i;
          const b = a + half;
          const re = real[b]! * cos[i * step]! - imaginary[b]! * sin[i * step]!;
          const im = real[b]! * sin[i * step]! + imaginary[b]! * cos[i * step]!;
          real[b] = real[a]! - re;
          imaginary[b] = imaginary[a]! - im;
          real[a]! += re;
          imaginary[a]! += im;
        }
      }
    }
    for (let i = 0; i <= size / 2; i += 1) power[i] = real[i]! ** 2 + imaginary[i]! ** 2;
    return power;
  };
}
