import type { FileSeconds } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';

/** Long recordings are cleaned in windows, each with some sound around it, so that no edge is heard. */
export const windowSeconds: Seconds = 30;
export const padSeconds: Seconds = 4;
/** A fade reaches a little over the edge of what is played. */
const edge: Seconds = 0.05;

export interface SoundWindow extends Span {
  index: number;
}

export interface NoisePlan {
  duration: Seconds;
  /** Of the whole file. */
  windows: SoundWindow[];
  /** Those that the episode plays. */
  wanted: SoundWindow[];
}

/** `kept`: what is played of the file. */
export function noisePlan({ duration, kept }: { duration: FileSeconds; kept: readonly Span[] }): NoisePlan {
  if (!(duration > 0)) throw new Error("A noise plan needs the source's length.");
  const count = Math.ceil(duration / windowSeconds);
  const windows = Array.from({ length: count }, (_, index) => ({
    index,
    start: index * windowSeconds,
    end: Math.min(duration, (index + 1) * windowSeconds),
  }));
  const wanted = new Set<number>();
  for (const span of kept) {
    const [start, end] = [Math.max(0, span.start), Math.min(duration, span.end)];
    if (end <= start) continue;
    const first = Math.max(0, Math.min(count - 1, Math.floor((start - edge) / windowSeconds)));
    const last = Math.min(count - 1, Math.ceil((end + edge) / windowSeconds) - 1);
    for (let index = first; index <= last; index++) wanted.add(index);
  }
  return { duration, windows, wanted: windows.filter(({ index }) => wanted.has(index)) };
}
