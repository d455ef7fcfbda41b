/*
 * Gives a clip and a group of sounds one shape, so that code which moves lane points need not know
 * which of the two it edits. Both makers merge the new points into the owner's automation with
 * withLane and hand the result to the film's edits: show and drop work on the live value, write
 * saves. The automation is the one the clip or group had when the owner was made, so an owner kept
 * past a later change would merge into old lanes.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { withLane, type LanePoint } from '@vantora/core/lanes/automation.ts';
import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { keyOf } from '../../studio/clipKey.ts';
import type { Film } from '../../studio/film.ts';
import { beatsOf } from '../../studio/media/clipBeats.ts';
import type { TrackGroup } from '../../studio/tracks/audioGroups.ts';
import { groupKey } from '../../studio/tracks/clipLanes.ts';

/** Whose value a lane moves: a clip's, or that of a group of sounds, which runs on the film's own clock. */
export interface LaneOwner {
  key: string;
  label: string;
  start: Seconds;
  duration: Seconds;
  isLocked: boolean;
  /** What a point jumps onto, on the owner's clock. */
  snapTimes: () => Seconds[];
  /** Heard at once, and not written. */
  show: (target: string, points: readonly LanePoint[]) => void;
  drop: () => void;
  write: (target: string, points: readonly LanePoint[], label: string) => Saved;
}

export function ownerOfClip({ edits, id }: Film, clip: TimelineElement): LaneOwner {
  const { automation, duration, label, start, timelineLocked = false } = clip;
  return {
    key: keyOf(clip),
    ...{ label, start, duration },
    isLocked: timelineLocked,
    // Beats come on the film's clock, so the start is taken off: a beat at 12 s in a clip that
    // starts at 10 s becomes 2.
    snapTimes: () => beatsOf(id, clip).map((time) => time - start),
    show: (target, points) =>
      edits.onSetElementAttributeLive(clip, names.automation, withLane(automation, target, points)),
    drop: () => edits.onRevertElementAttributeLive(clip, names.automation),
    // The rate lane has its own way of saving, which takes the bare points and no label.
    write: (target, points, name) =>
      target === 'rate'
        ? edits.quickEdit.saveRateLane(clip, points)
        : edits.onSetElementAttributeQuiet(clip, names.automation, withLane(automation, target, points), name),
  };
}

export function ownerOfGroup({ edits, player }: Film, { automation, id, label }: TrackGroup): LaneOwner {
  return {
    key: groupKey(id),
    label,
    start: 0,
    duration: player.store.getState().duration,
    isLocked: false,
    // With a start of 0 the film's time is already the group's own, and it is read at each call.
    snapTimes: () => [player.playhead.time()],
    show: (target, points) =>
      edits.onSetAudioGroupAttributeLive(id, names.automation, withLane(automation, target, points)),
    drop: () => edits.onRevertAudioGroupAttributeLive(id, names.automation),
    write: (target, points, name) =>
      edits.onSetAudioGroupAttributeQuiet(id, names.automation, withLane(automation, target, points), name),
  };
}
