import type { ClipKind } from '@vantora/kit/pieces/clipLook.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { isSound, kindOf } from './clipKind.ts';

/** One row of the timeline. A clip's `track` is its row's index, its `authoredTrack` the number in its file. */
export interface TrackRow {
  index: number;
  /** The number that the clips' files say. */
  authored: number;
  /** Tells rows of one number apart, from 0. */
  floor: number;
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
 * sounds share becomes two rows, and so does one whose clips would hide each other.
 */
export function arrangeClips(elements: readonly TimelineElement[]): TimelineElement[] {
  const row = (clip: TimelineElement) => (isSound(clip) ? 1e9 + clip.authoredTrack : -clip.authoredTrack);
  const floors = floorsOf(elements, row);
  const order = (clip: TimelineElement) => row(clip) + (isSound(clip) ? 1 : -1) * floors.get(clip)! * 1e-4;
  const places = [...new Set(elements.map(order))].sort((one, other) => one - other);
  return elements.map((element) => {
    const track = places.indexOf(order(element));
    return element.track === track ? element : { ...element, track };
  });
}

/** 0 for a clip that has its place to itself; the next one for each that would lie over most of another, as the later one does. */
function floorsOf(elements: readonly TimelineElement[], row: (clip: TimelineElement) => number) {
  const floors = new Map<TimelineElement, number>();
  const taken = new Map<number, TimelineElement[][]>();
  const hides = (one: TimelineElement, other: TimelineElement) => {
    const [end, otherEnd] = [one, other].map(({ start, duration }) => start + duration);
    const shared = Math.min(end!, otherEnd!) - Math.max(one.start, other.start);
    return shared > Math.min(one.duration, other.duration) / 2;
  };
  for (const clip of elements) {
    const above = taken.get(row(clip)) ?? [];
    taken.set(row(clip), above);
    const free = above.findIndex((clips) => !clips.some((other) => hides(clip, other)));
    const floor = free === -1 ? above.length : free;
    (above[floor] ??= []).push(clip);
    floors.set(clip, floor);
  }
  return floors;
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
      const facts = {
        index,
        authored: authoredTrack,
        floor: 0,
        sound: kind === 'sound',
        kind,
        name: nameOf(kind, clips),
      };
      return { ...facts, ...(group !== undefined && { group }), clips };
    });
  // In the order in which rows are added: pictures from the bottom up. A new row gives no other one another name.
  const counts = new Map<string, number>();
  const floors = new Map<string, number>();
  for (const row of [...all.filter(({ sound }) => !sound).reverse(), ...all.filter(({ sound }) => sound)]) {
    const number = `${row.sound} ${row.authored}`;
    row.floor = floors.get(number) ?? 0;
    floors.set(number, row.floor + 1);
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
