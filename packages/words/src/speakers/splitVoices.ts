/** Voices as numbers: two of one person point the same way. */
export type Voice = readonly number[];

const rounds = 8;
/** Centres that are more alike than this are of one person. */
const apart = 0.3;
const fewest = 2;
const leastSeconds = 4;

export interface VoiceSample {
  voice: Voice;
  seconds: number;
}

/**
 * The cosine of the angle between two voices, from -1 to 1, so their size does not matter: [0.8,
 * 0.6] against [1, 0] gives 0.8. An all-zero voice gives 0 instead of a division by zero.
 */
export function likeness(one: Voice, other: Voice): number {
  let [product, first, second] = [0, 0, 0];
  for (const [at, value] of one.entries()) {
    product += value * other[at]!;
    first += value ** 2;
    second += other[at]! ** 2;
  }
  return first > 0 && second > 0 ? product / Math.sqrt(first * second) : 0;
}

/**
 * The sum of the voices scaled to length 1; it needs at least one. Voices that cancel out give
 * zeros, left unscaled.
 */
export function centreOf(voices: readonly Voice[]): Voice {
  const sum = voices[0]!.map((_, at) => voices.reduce((total, voice) => total + voice[at]!, 0));
  const length = Math.sqrt(sum.reduce((total, value) => total + value ** 2, 0));
  return length > 0 ? sum.map((value) => value / length) : sum;
}

/** Two people that were heard as one. Nothing where it is one. */
export function splitVoices<Sample extends VoiceSample>(
  samples: readonly Sample[],
): { main: Sample[]; other: Sample[] } | undefined {
  if (samples.length < fewest) return undefined;
  let one = centreOf(samples.map(({ voice }) => voice));
  // The second centre starts from the sample least like the common one.
  let two = samples.reduce((least, sample) =>
    likeness(sample.voice, one) < likeness(least.voice, one) ? sample : least,
  ).voice;
  let groups: [Sample[], Sample[]] = [[], []];
  for (let round = 0; round < rounds; round += 1) {
    const isFirst = ({ voice }: Sample) => likeness(voice, one) >= likeness(voice, two);
    groups = [samples.filter(isFirst), samples.filter((sample) => !isFirst(sample))];
    // Ties go to the first group, so identical samples leave the other empty. Stopping here also
    // keeps `centreOf` from getting an empty list.
    if (groups.some(({ length }) => length === 0)) return undefined;
    [one, two] = groups.map((group) => centreOf(group.map(({ voice }) => voice))) as [Voice, Voice];
  }
  const secondsOf = (group: readonly Sample[]) => group.reduce((sum, { seconds }) => sum + seconds, 0);
  // Whoever speaks longer is `main`; a tie goes to the first group.
  const [main, other] = secondsOf(groups[0]) >= secondsOf(groups[1]) ? groups : [groups[1], groups[0]];
  const isPerson = other.length >= fewest && secondsOf(other) >= leastSeconds;
  return likeness(one, two) < apart && isPerson ? { main, other } : undefined;
}
