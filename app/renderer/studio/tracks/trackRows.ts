import type { ClipKind } from '@vantora/kit/pieces/clipLook.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { isSound, kindOf } from './clipKind.ts';

/** One row of the timeline. A clip's `track` is its row's index, its `authoredTrack` the number in its file. */
export interface TrackRow {
  index: number;
  /** The number that the clips' files say. */
  authored: number;
  sound: boolean;
  kind: ClipKind;
  name: string;
  /** The audio group that its sounds pass through. */
  group?: string;
  /** Whom the one camera of this row shows. */
  cast?: string;
  clips: TimelineElement[];
}

/**
 * Rows as the eye expects them: what lies in front stands on top, sound lies below the picture. A number that pictures and
 * sounds share becomes two rows.
 */
export function arrangeClips(elements: readonly TimelineElement[]): TimelineElement[] {
  const order = (clip: TimelineElement) => (isSound(clip) ? 1e9 + clip.authoredTrack : -clip.authoredTrack);
  const places = [...new Set(elements.map(order))].sort((one, other) => one - other);
  return elements.map((element) => {
    const track = places.indexOf(order(element));
    return element.track === track ? element : { ...element, track };
  });
}

export function rowsOf(elements: readonly TimelineElement[]): TrackRow[] {
  const rows: TimelineElement[][] = [];
  for (const element of elements) (rows[element.track] ??= []).push(element);
  const all = rows
    .filter((clips) => clips !== undefined)
    .map((clips, index): TrackRow => {
      const kind = commonKind(clips);
      const [{ authoredTrack }] = clips as [TimelineElement];
      const group = clips.find(({ audioGroup }) => audioGroup)?.audioGroup;
      const facts = { index, authored: authoredTrack, sound: kind === 'sound', kind, name: nameOf(kind, clips) };
      return { ...facts, ...(group !== undefined && { group }), clips };
    });
  // In the order in which rows are added: pictures from the bottom up. A new row gives no other one another name.
  const counts = new Map<string, number>();
  for (const row of [...all.filter(({ sound }) => !sound).reverse(), ...all.filter(({ sound }) => sound)]) {
    const count = (counts.get(row.name) ?? 0) + 1;
    counts.set(row.name, count);
    if (count > 1) row.name += ` ${count}`;
  }
  return all;
}

const kindNames: Record<Exclude<ClipKind, 'sound'>, string> = {
  video: 'Picture',
  picture: 'Stills',
  text: 'Titles',
  caption: 'Captions',
  composition: 'Cards',
};

function nameOf(kind: ClipKind, clips: readonly TimelineElement[]): string {
  if (kind !== 'sound') return kindNames[kind];
  const [first] = clips;
  return clips.every(({ label }) => label === first!.label) ? first!.label : 'Sound';
}

/** The kind that most of the row's clips have; one with frames to show makes room for them. */
function commonKind(clips: readonly TimelineElement[]): ClipKind {
  const counts = new Map<ClipKind, number>();
  for (const clip of clips) counts.set(kindOf(clip), (counts.get(kindOf(clip)) ?? 0) + 1);
  if (counts.has('video')) return 'video';
  return [...counts].reduce((most, one) => (one[1] > most[1] ? one : most))[0];
}
