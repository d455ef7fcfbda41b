import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { keyOf } from '../clipKey.ts';
import { kindOf } from '../tracks/clipKind.ts';
import { planNewTrackRow } from '../tracks/clipMoves.ts';
import { arrangeClips, rowsOf, type TrackRow } from '../tracks/trackRows.ts';

/** `track`: the row that it would like, as it is shown. */
type Wanted = Pick<TimelineElement, 'tag' | 'kind' | 'compositionSrc' | 'start' | 'duration'> & { track?: number };

export interface Placing {
  /** The number for the file of each, in their order. */
  tracks: number[];
  /** Clips of the film that have to make room. */
  renumbers: { clip: TimelineElement; track: number }[];
}

/**
 * Finds new clips a row of their kind that is free at their time: the wanted one, else the nearest. Where there is none, a
 * new row opens in front of the others of its kind: a picture never covers the titles, nor lands among them.
 */
export function placeClips(elements: readonly TimelineElement[], wanted: readonly Wanted[]): Placing {
  let all = [...elements];
  const keys = wanted.map((_clip, at) => `new ${at}`);
  wanted.forEach((clip, at) => {
    const [layer, end] = [layerOf(clip), clip.start + clip.duration];
    const rows = rowsOf(all);
    const isFree = ({ clips }: TrackRow) =>
      clips.every((other) => other.start >= end - EPSILON || other.start + other.duration <= clip.start + EPSILON);
    const distance = ({ index }: TrackRow) => Math.abs(index - (clip.track ?? index));
    const [free] = rows
      .filter((row) => layerOfRow(row) === layer && isFree(row))
      .sort((one, other) => distance(one) - distance(other));
    let track = free?.authored;
    if (track === undefined) {
      const opened = planNewTrackRow(all, placeOfNewRow(rows, layer), layer === 'sound');
      // A locked clip stays, and the new one goes beyond all others.
      track = opened?.track ?? Math.max(-1, ...rows.map(({ authored }) => authored)) + 1;
      const numbers = new Map(opened?.renumbers.map((one) => [one.clip, one.track]));
      all = all.map((one) => ({ ...one, authoredTrack: numbers.get(one) ?? one.authoredTrack }));
    }
    const { track: _row, ...own } = clip;
    const placed = { ...own, key: keys[at]!, id: keys[at]!, label: '', track: 0, authoredTrack: track, zIndex: 0 };
    all = arrangeClips([...all, placed]);
  });
  const numberOf = new Map(all.map((clip) => [keyOf(clip), clip.authoredTrack]));
  return {
    tracks: keys.map((key) => numberOf.get(key)!),
    renumbers: elements.flatMap((clip) => {
      const track = numberOf.get(keyOf(clip))!;
      return track === clip.authoredTrack ? [] : [{ clip, track }];
    }),
  };
}

const EPSILON: Seconds = 1e-3;

type Layer = 'words' | 'picture' | 'sound';

function layerOf(clip: Parameters<typeof kindOf>[0]): Layer {
  const kind = kindOf(clip);
  return kind === 'sound' ? kind : kind === 'text' || kind === 'caption' ? 'words' : 'picture';
}
const layerOfRow = ({ clips, sound }: TrackRow): Layer =>
  sound ? 'sound' : clips.every((clip) => layerOf(clip) === 'words') ? 'words' : 'picture';

/** The row above which it opens. */
export function placeOfNewRow(rows: readonly TrackRow[], layer: Layer): number {
  if (layer === 'words') return 0;
  if (layer === 'sound') return rows.length;
  const behind = rows.find((row) => layerOfRow(row) !== 'words');
  return behind?.index ?? rows.length;
}
