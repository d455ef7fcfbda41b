import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { pathOfFile } from '../frameToken.ts';
import { fileAddress, findBeats } from './soundWork.ts';

/** Seconds. A shorter sound is an effect; a longer one is no song, and would fill the memory when it is decoded. */
const LENGTHS = { least: 8, most: 600 };

/** Of recordings with a steady beat; the others have none. */
const found = new Map<string, Seconds[]>();

/** With its length: another recording under the same name has other beats. */
const addressOf = (projectId: string, { src, sourceDuration = 0 }: TimelineElement) => {
  const path = src && pathOfFile(src);
  return path && `${fileAddress(projectId, path)}#${sourceDuration}`;
};

/** Where a clip's beats fall, in seconds of the film; none before they have been looked for. */
export function beatsOf(projectId: string, clip: TimelineElement): Seconds[] {
  const address = clip.tag === 'audio' && addressOf(projectId, clip);
  const { start, duration, playbackStart = 0, playbackRate = 1 } = clip;
  return ((address && found.get(address)) || [])
    .map((beat) => start + (beat - playbackStart) / playbackRate)
    .filter((time) => time >= start && time <= start + duration);
}

/** Looks for the beats of a sound when its clip is first shown. */
export function useBeats(projectId: string, clip: TimelineElement): Seconds[] {
  const [, setFound] = useState(0);
  const address = addressOf(projectId, clip);
  const { sourceDuration = clip.duration } = clip;
  useEffect(() => {
    if (!address || found.has(address) || sourceDuration < LENGTHS.least || sourceDuration > LENGTHS.most) return;
    let isGone = false;
    findBeats(address).then(
      ({ beatTimes, bpmConfidence }) => {
        found.set(address, bpmConfidence === 'high' ? beatTimes : []);
        if (!isGone) setFound((count) => count + 1);
      },
      () => found.set(address, []), // a sound that cannot be read has no beats to snap to
    );
    return () => {
      isGone = true;
    };
  }, [address, sourceDuration]);
  return beatsOf(projectId, clip);
}
