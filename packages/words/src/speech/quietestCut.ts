const windowLength = 1600;

/** Where a sound is cut best: in the middle of its quietest tenth of a second, between two samples. */
export function quietestCut(samples: Float32Array, from: number, to: number): number {
  let best = { at: to, power: Infinity };
  for (let at = from; at + windowLength <= to; at += windowLength) {
    let power = 0;
    for (let sample = at; sample < at + windowLength; sample++) power += samples[sample]! ** 2;
    if (power < best.power) best = { at: at + windowLength / 2, power };
  }
  return best.at;
}
