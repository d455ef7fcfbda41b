import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { arrangeClips } from './trackRows.ts';

type Short = [name: string, track: number, start: number, end: number, more?: Partial<TimelineElement>];

/** Clips by name, as the store holds them: "music" and names that end in "~" are sounds. */
export function clips(...all: Short[]): TimelineElement[] {
  return arrangeClips(
    all.map(([id, authoredTrack, start, end, more]) => ({
      key: id,
      id,
      domId: id,
      label: id,
      tag: id === 'music' || id.endsWith('~') ? 'audio' : 'div',
      start,
      duration: end - start,
      track: authoredTrack,
      authoredTrack,
      zIndex: 0,
      ...more,
    })),
  );
}
