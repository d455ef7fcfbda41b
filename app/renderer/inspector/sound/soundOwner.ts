import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { keyOf } from '../../studio/clipKey.ts';
import type { Film } from '../../studio/film.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import type { TrackGroup } from '../../studio/tracks/audioGroups.ts';

/** Whose sound is set: a clip's, or that of a group, whose sounds all pass through it. */
export interface SoundOwner {
  label: string;
  /** When its lanes begin in the film. */
  start: Seconds;
  volume: number;
  fxChain: string | null;
  automation: string | undefined;
  isLocked: boolean;
  /** Heard at once, and not written. */
  show: (attribute: string, value: string | null) => void;
  save: (writes: Record<string, string | null>, label: string) => Saved;
  /** From what the file says then: two lanes may be added one right after the other. */
  changeLanes: (update: (text: string | null) => string | null, label: string) => Saved;
  /** Its lanes in the timeline. */
  openLanes: () => void;
}

export function soundOfClip({ edits }: Film, clip: TimelineElement): SoundOwner {
  const { automation, fxChain = null, label, start, timelineLocked = false, volume = 1 } = clip;
  return {
    ...{ automation, fxChain, label, start, volume },
    isLocked: timelineLocked,
    show: (attribute, value) => edits.onSetElementAttributeLive(clip, attribute, value),
    save: (writes, step) => edits.onSetElementsAttributeQuiet([{ clip, writes }], step),
    changeLanes: (update, step) => edits.commitAttribute(names.automation, update, step),
    openLanes: () => useStudio.getState().setFolded('expandedClipIds', [keyOf(clip)], true),
  };
}

export function soundOfGroup({ edits }: Film, group: TrackGroup): SoundOwner {
  const { automation, fxChain = null, id, label, volume } = group;
  return {
    ...{ automation, fxChain, label, volume },
    start: 0,
    isLocked: false,
    show: (attribute, value) => edits.onSetAudioGroupAttributeLive(id, attribute, value),
    save: (writes, step) => edits.commitAudioGroup(id, () => writes, step),
    changeLanes: (update, step) =>
      edits.commitAudioGroup(id, (read) => ({ [names.automation]: update(read(names.automation)) }), step),
    openLanes: () => useStudio.getState().setFolded('expandedLaneOwnerIds', [id], true),
  };
}
