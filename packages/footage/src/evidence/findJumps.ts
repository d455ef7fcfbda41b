/** Small grey pictures of one size, one for each frame. */
export interface Frames {
  width: number;
  height: number;
  pictures: readonly Uint8Array[];
}

export interface PictureEvent {
  /** `jump`: it goes on elsewhere. `flicker`: something else is seen for a moment. `cut`: another picture begins. */
  type: 'jump' | 'flicker' | 'cut';
  /** The first frame that is different, and for a flicker the last. */
  frames: [first: number, last: number];
  /** Mean difference of a pixel, and what is usual around it. */
  score: number;
  reference: number;
}

/** Around a frame, what counts as usual there. */
const reach = 12;
const longestFlicker = 5;
const leastChange = 4;
const timesUsual = 4;
/** Two pictures with less of their tones in common show different things. */
const leastShared = 0.65;

function difference(one: Uint8Array, other: Uint8Array): number {
  let sum = 0;
  for (let at = 0; at < one.length; at++) sum += Math.abs(one[at]! - other[at]!);
  return sum / one.length;
}

function tonesOf(picture: Uint8Array): Float64Array {
  const tones = new Float64Array(16);
  for (const value of picture) tones[value >> 4]! += 1 / picture.length;
  return tones;
}

function sharedTones(one: Uint8Array, other: Uint8Array): number {
  const [tones, others] = [tonesOf(one), tonesOf(other)];
  return tones.reduce((sum, share, tone) => sum + Math.min(share, others[tone]!), 0);
}

function median(values: number[]): number {
  const sorted = values.toSorted((one, other) => one - other);
  return sorted[sorted.length >> 1] ?? 0;
}

/** Where a picture does not follow from the one before it. */
export function findJumps({ pictures }: Frames): PictureEvent[] {
  const changes = pictures.map((picture, at) => (at ? difference(picture, pictures[at - 1]!) : 0));
  const usualAt = (frame: number) =>
    median(
      changes.slice(Math.max(1, frame - reach), frame + reach + 1).filter((_, at, all) => all.length < 3 || at >= 0),
    );
  const isSpike = (frame: number) => {
    const change = changes[frame] ?? 0;
    return change > leastChange && change > timesUsual * (usualAt(frame) + 0.5);
  };

  const events: PictureEvent[] = [];
  for (let frame = 1; frame < pictures.length; frame++) {
    if (!isSpike(frame)) continue;
    const reference = usualAt(frame);
    const before = pictures[frame - 1]!;
    const about = { score: changes[frame]!, reference };
    const back = Array.from({ length: longestFlicker }, (_, at) => frame + 1 + at).find(
      (next) =>
        next < pictures.length && isSpike(next) && isAlike(before, pictures[next]!, reference * (next - frame + 1)),
    );
    if (back !== undefined) {
      events.push({ type: 'flicker', frames: [frame, back - 1], ...about });
      frame = back;
      continue;
    }
    const isSameThing = sharedTones(before, pictures[frame]!) >= leastShared;
    events.push({ type: isSameThing ? 'jump' : 'cut', frames: [frame, frame], ...about });
  }
  return events;
}

const isAlike = (one: Uint8Array, other: Uint8Array, moved: number) =>
  difference(one, other) <= Math.max(leastChange, 1.5 * moved);
