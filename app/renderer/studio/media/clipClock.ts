import { readLanes } from '@vantora/core/lanes/automation.ts';
import { sourceTimeAt, timeAtSourceTime } from '@vantora/core/lanes/rateLane.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** Between seconds since a clip's start and seconds of its recording, at a steady speed or on a ramp. */
export function clipClock({ automation, playbackStart = 0, playbackRate = 1 }: TimelineElement) {
  const ramp = readLanes(automation).find(({ target, points }) => target === 'rate' && points.length > 0);
  const rate = ramp ?? playbackRate;
  return {
    sourceOf: (time: Seconds): Seconds => playbackStart + sourceTimeAt(rate, time),
    timeOf: (source: Seconds): Seconds => timeAtSourceTime(rate, source - playbackStart),
  };
}
