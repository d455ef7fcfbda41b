const curves = {
  linear: (part: number) => part,
  'power1.in': (part: number) => part ** 2,
  'power4.in': (part: number) => part ** 5,
  'power4.out': (part: number) => 1 - (1 - part) ** 5,
  overshoot: cubicBezierEase(0.34, 1.56, 0.64, 1),
};

/** Seconds, a value or the name of one that the stage knows, and the curve that leads here. */
export type Key = [time: number, value: number | string, ease?: keyof typeof curves];

/** `x`, `y`: shares of the stage. `o`: opacity. `s`: scale. `blur`: hundredths of its width. `shown`: share from the left. */
export type Property = 'x' | 'y' | 'o' | 's' | 'blur' | 'shown';

/** By what is moved: "all", the texts "ta" and "tb" that take each other's place, and their pieces "ta.0" and on. */
export type Tracks = Record<string, Partial<Record<Property, Key[]>>>;

/** `logScale`: for sizes, which grow evenly to the eye that way. Of two keys at one time the later holds. */
export function evaluateTrack(
  keys: readonly Key[],
  time: number,
  named: Record<string, number>,
  fallback: number,
  logScale = false,
): number {
  const valueOf = ([, value]: Key) => (typeof value === 'number' ? value : (named[value] ?? fallback));
  const next = keys.findIndex(([at]) => at > time);
  if (next <= 0) return keys.length === 0 ? fallback : valueOf(keys.at(next)!);
  const [earlier, later] = [keys[next - 1]!, keys[next]!];
  const part = curves[later[2] ?? 'linear']((time - earlier[0]) / (later[0] - earlier[0]));
  const [from, to] = [valueOf(earlier), valueOf(later)];
  return logScale ? from * (to / from) ** part : from + (to - from) * part;
}

export function cubicBezierEase(x1: number, y1: number, x2: number, y2: number): (part: number) => number {
  const along = (one: number, two: number) => {
    const [c, b] = [3 * one, 3 * (two - one) - 3 * one];
    const a = 1 - c - b;
    return { at: (t: number) => ((a * t + b) * t + c) * t, slope: (t: number) => (3 * a * t + 2 * b) * t + c };
  };
  const [x, y] = [along(x1, x2), along(y1, y2)];
  return (part) => {
    if (part <= 0 || part >= 1) return part <= 0 ? 0 : 1;
    let t = part;
    for (let step = 0; step < 8 && Math.abs(x.at(t) - part) >= 1e-7 && Math.abs(x.slope(t)) >= 1e-6; step += 1)
      t -= (x.at(t) - part) / x.slope(t);
    if (t >= 0 && t <= 1 && Math.abs(x.at(t) - part) <= 1e-5) return y.at(t);
    let [low, high] = [0, 1];
    for (let step = 0; step < 50; step += 1) {
      t = (low + high) / 2;
      if (x.at(t) < part) low = t;
      else high = t;
    }
    return y.at(t);
  };
}

const swapAt = 1.5;

/** One text leaves piece by piece, and the next comes in faster and faster. */
export function textSwapTracks(outgoing: number, incoming: number): Tracks {
  // oxfmt-ignore
  const tracks: Tracks = { ta: { o: [[0, 1], [swapAt, 1], [swapAt, 0]] }, tb: { o: [[swapAt, 0], [swapAt, 1]] } };
  for (let piece = 0; piece < outgoing; piece += 1) {
    const at = 1.18 + 0.022 * piece;
    // oxfmt-ignore
    tracks[`ta.${piece}`] = { x: [[at, 0], [at + 0.34, -0.12, 'power4.in']], o: [[at, 1], [at + 0.18, 0, 'power1.in']] };
  }
  for (let [piece, at, gap] = [0, swapAt, 0.05]; piece < incoming; piece += 1, at += gap, gap *= 0.84) {
    // oxfmt-ignore
    tracks[`tb.${piece}`] = { x: [[at, 'comesFrom'], [at + 0.3, 0, 'power4.out']], o: [[at, 0], [at, 0.35], [at + 0.3, 1, 'power4.out']] };
  }
  return tracks;
}
