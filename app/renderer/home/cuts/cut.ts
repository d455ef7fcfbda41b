import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** A stretch of a video. With a title and a rank it is one of its moments. */
export interface Cut {
  from: Seconds;
  to: Seconds;
  title: string;
  rank: number;
}

export type CutPart = 'from' | 'to' | 'move';

/** Less is no picture. */
const shortest: Seconds = 0.4;

const between = (least: number, value: number, most: number) => Math.max(least, Math.min(value, most));

/** The cut once one of its ends, or all of it, has been moved by so much. It is no moment of the video any more. */
export function changedCut({ from, to }: Cut, part: CutPart, by: Seconds, duration: Seconds): Cut {
  const own = { title: '', rank: 0 };
  if (part === 'from') return { ...own, from: between(0, from + by, to - shortest), to };
  if (part === 'to') return { ...own, from, to: between(from + shortest, to + by, duration) };
  const moved = between(-from, by, duration - to);
  return { ...own, from: from + moved, to: to + moved };
}

/** By how much a key moves it; nothing for other keys. */
export function keyStep(key: string, isFar: boolean): Seconds | undefined {
  const step = isFar ? 1 : 0.1;
  return { ArrowLeft: -step, ArrowDown: -step, ArrowRight: step, ArrowUp: step, Home: -Infinity, End: Infinity }[key];
}

interface MarkerPlace {
  /** Pixels. */
  left: number;
  room: number;
}

/** A number has room everywhere. */
const narrowest = 22;

/** Where markers stand that begin at these shares of a strip: in order, none over another. */
export function placeMarkers(starts: readonly number[], width: number): MarkerPlace[] {
  const lefts = starts.reduce<number[]>(
    (before, start) => [...before, Math.max(start * width, before.length > 0 ? before.at(-1)! + narrowest : 0)],
    [],
  );
  for (let at = lefts.length - 1, edge = width; at >= 0; at--) {
    lefts[at] = Math.max(0, Math.min(lefts[at]!, edge - narrowest));
    edge = lefts[at]!;
  }
  return lefts.map((left, at) => ({ left, room: Math.max(narrowest, (lefts[at + 1] ?? width) - left - 2) }));
}
