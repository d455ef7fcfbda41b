import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { isSound } from '../tracks/clipKind.ts';
import { rowsOf } from '../tracks/trackRows.ts';

type Wanted = Pick<TimelineElement, 'tag' | 'kind' | 'duration'> & { track?: number };

/**
 * Finds each new clip the number of a row of its kind that is free at its time: the wanted row, else the nearest below
 * or above, else a new one that no other kind has.
 */
export function createTrackFinder(elements: readonly TimelineElement[]) {
  const rows = rowsOf(elements).map(({ index, authored, sound, clips }) => ({
    index,
    authored,
    sound,
    spans: clips.map(({ start, duration }) => ({ start, end: start + duration })),
  }));

  return (clip: Wanted, start: Seconds): number => {
    const sound = isSound(clip);
    const end = start + clip.duration;
    const distance = ({ index }: { index: number }) => Math.abs(index - (clip.track ?? index));
    let [row] = rows
      .filter((one) => one.sound === sound && one.spans.every((span) => span.start >= end || span.end <= start))
      .sort((one, other) => distance(one) - distance(other));
    if (!row) {
      const authored = Math.max(-1, ...rows.map((one) => one.authored)) + 1;
      row = { index: rows.length, authored, sound, spans: [] };
      rows.push(row);
    }
    row.spans.push({ start, end });
    return row.authored;
  };
}
