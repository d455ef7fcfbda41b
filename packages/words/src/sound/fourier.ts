/** The fast Fourier transform, in place. Lengths are powers of two. */
export function transform(real: Float64Array, imaginary: Float64Array): void {
  const size = real.length;
  for (let from = 1, to = 0; from < size; from++) {
    let bit = size >> 1;
    for (; to & bit; bit >>= 1) to ^= bit;
    to ^= bit;
    if (from < to) {
      [real[from], real[to]] = [real[to]!, real[from]!];
      [imaginary[from], imaginary[to]] = [imaginary[to]!, imaginary[from]!];
    }
  }
  for (let span = 2; span <= size; span *= 2) {
    const turn = (-2 * Math.PI) / span;
    for (let k = 0; k < span / 2; k++) {
      const [cos, sin] = [Math.cos(turn * k), Math.sin(turn * k)];
      for (let at = k; at < size; at += span) {
        const other = at + span / 2;
        const r = real[other]! * cos - imaginary[other]! * sin;
        const i = real[other]! * sin + imaginary[other]! * cos;
        real[other] = real[at]! - r;
        imaginary[other] = imaginary[at]! - i;
        real[at]! += r;
        imaginary[at]! += i;
      }
    }
  }
}

/** Weights that fade a stretch of samples in and out, so that its edges are not heard as sounds of their own. */
export const bell = (size: number): Float64Array =>
  Float64Array.from({ length: size }, (_, at) => 0.5 - 0.5 * Math.cos((2 * Math.PI * at) / size));
