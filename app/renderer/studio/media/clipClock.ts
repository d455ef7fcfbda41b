import { readSpeed, sourceTimeAt, timeAtSourceTime } from '@vantora/core/lanes/rateLane.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

export type ClipSpeed = Pick<TimelineElement, 'automation' | 'playbackStart' | 'playbackRate'>;

/** Between seconds since a clip's start and seconds of its recording, at a steady speed or on a ramp. */
export function clipClock({ automation, playbackStart = 0, playbackRate = 1 }: ClipSpeed) {
  const rate = readSpeed(automation) ?? playbackRate;
  return {
    sourceOf: (time: Seconds): Seconds => playbackStart + sourceTimeAt(rate, time),
    timeOf: (source: Seconds): Seconds => timeAtSourceTime(rate, source - playbackStart),
  };
}
