import { z } from 'zod';

const series = z.array(z.number().nullable()).max(100_000);

/** What a pass has measured of a shot. `driving`: the filmed mouth; `source`: the shot before the pass; `output`: after it. */
export const lipMetrics = z.object({
  /** How far the mouth is open, frame by frame. */
  open: z.object({ driving: series, source: series, output: series }),
  /** Of the whole picture. */
  diff: z.number(),
  sharp: z.object({ source: z.number(), output: z.number() }).optional(),
});
export type LipMetrics = z.infer<typeof lipMetrics>;
type Series = z.infer<typeof series>;

const fewestPairs = 20;
const diffPerFrame = 0.12;
const mostCounted = 240;
const leastSharp = 0.8;
/** Below it the filmed mouth hardly moves. */
const stillMouth = 0.02;
const leastSpread = 0.5;

/** How alike two mouths move, from -1 to 1; nothing where too little is known. */
export function correlation(one: Series, other: Series): number | undefined {
  const pairs = one.flatMap((value, at) => {
    const second = other[at];
    return value === null || second === null || second === undefined ? [] : [[value, second] as const];
  });
  if (pairs.length < fewestPairs) return undefined;
  const mean = (at: 0 | 1) => pairs.reduce((sum, pair) => sum + pair[at], 0) / pairs.length;
  const [a, b] = [mean(0), mean(1)];
  const sums = pairs.reduce(
    ([ab, aa, bb], [x, y]) => [ab + (x - a) * (y - b), aa + (x - a) ** 2, bb + (y - b) ** 2] as const,
    [0, 0, 0] as readonly [number, number, number],
  );
  return sums[1] <= 1e-12 || sums[2] <= 1e-12 ? undefined : sums[0] / Math.sqrt(sums[1] * sums[2]);
}

/** Between the tenth and the ninetieth of a hundred values: one wrong frame does not count. */
function spreadOf(values: Series): number {
  const known = values.filter((value) => value !== null).toSorted((one, other) => one - other);
  const at = (share: number) => known[Math.round(share * (known.length - 1))] ?? 0;
  return at(0.9) - at(0.1);
}

/** Whether the lips follow the filmed mouth better than before. */
export function areBetter({ diff, open, sharp }: LipMetrics, frames: number): boolean {
  const [driving, source, output] = [spreadOf(open.driving), spreadOf(open.source), spreadOf(open.output)];
  if (!(driving > 0 && source > 0 && output > 0)) return false;
  if (diff > diffPerFrame * Math.min(frames, mostCounted)) return false;
  if (sharp && sharp.output < leastSharp * sharp.source) return false;
  const distance = (spread: number) => Math.abs(Math.log(spread / driving));
  if (driving < stillMouth) return distance(output) < distance(source);
  const follows = correlation(open.output, open.driving);
  const before = correlation(open.source, open.driving) ?? -1;
  return follows !== undefined && follows >= before && output >= leastSpread * driving;
}

const enough = [0.75, 1.35] as const;

/** How strongly the mouth should follow in a second try; nothing where the first was right. */
export function betterGain({ open }: LipMetrics, gain: number): number | undefined {
  const [driving, output] = [spreadOf(open.driving), spreadOf(open.output)];
  if (!(driving >= stillMouth && output > 0)) return undefined;
  const share = output / driving;
  if (share >= enough[0] && share <= enough[1]) return undefined;
  return Math.round(Math.min(2, Math.max(0.5, gain / share)) * 100) / 100;
}
