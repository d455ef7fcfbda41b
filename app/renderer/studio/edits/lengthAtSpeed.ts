import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** The same stretch of the file, in less time or more, as far as the next clip of its row leaves room. */
export function lengthAtSpeed(clip: TimelineElement, rate: number, elements: readonly TimelineElement[]): Seconds {
  const { start, duration, track, playbackRate = 1 } = clip;
  const next = elements.filter((other) => other.track === track && other.start >= start + duration - 1e-3);
  return Math.min((duration * playbackRate) / rate, ...next.map((other) => other.start - start));
}
