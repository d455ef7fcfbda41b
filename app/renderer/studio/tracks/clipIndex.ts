import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

interface RowIndex {
  /** By start, then as they were given. */
  clips: readonly TimelineElement[];
  /** The latest end in each stretch of `clips`: a tree with its root at 1 and its leaves from `leaves` on. */
  latestEnd: Float64Array;
  leaves: number;
}

/** Finds what stands in a stretch of time, however many clips there are. A clip without a length counts as a point. */
export function indexClips(clips: readonly TimelineElement[]): RowIndex {
  const sorted = [...clips].sort((one, other) => one.start - other.start);
  const leaves = 2 ** Math.ceil(Math.log2(Math.max(1, sorted.length)));
  const latestEnd = new Float64Array(leaves * 2).fill(-Infinity);
  // A point is met by the stretch that begins with it.
  sorted.forEach(({ start, duration }, at) => (latestEnd[leaves + at] = start + (duration || Number.EPSILON * 1e4)));
  for (let at = leaves - 1; at > 0; at -= 1) latestEnd[at] = Math.max(latestEnd[at * 2]!, latestEnd[at * 2 + 1]!);
  return { clips: sorted, latestEnd, leaves };
}

export function clipsBetween({ clips, latestEnd, leaves }: RowIndex, start: Seconds, end: Seconds): TimelineElement[] {
  const found: TimelineElement[] = [];
  const descend = (node: number) => {
    if (!(latestEnd[node]! > start)) return;
    if (node < leaves) {
      descend(node * 2);
      descend(node * 2 + 1);
      return;
    }
    const clip = clips[node - leaves]!;
    if (clip.start < end) found.push(clip);
  };
  if (end > start) descend(1);
  return found;
}
