import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { keyOf } from '../clipKey.ts';
import { isSound } from './clipKind.ts';

/** Where a clip comes to stand. `row`: one and a half is a new row between the second and the third. */
export interface Placed {
  start: Seconds;
  duration: Seconds;
  row: number;
}

interface Layer extends Placed {
  clip: TimelineElement;
  /** Of two with one z-index, the later in the page lies in front. */
  place: number;
  zIndex: number;
}

const EPSILON: Seconds = 2e-3;

const isInFront = (one: Pick<Layer, 'zIndex' | 'place'>, other: Pick<Layer, 'zIndex' | 'place'>) =>
  one.zIndex === other.zIndex ? one.place > other.place : one.zIndex > other.zIndex;

const before = ({ place, clip: { zIndex } }: Layer) => ({ place, zIndex });

const meet = (one: Pick<Placed, 'start' | 'duration'>, other: Pick<Placed, 'start' | 'duration'>) =>
  one.start < other.start + other.duration - EPSILON && other.start < one.start + one.duration - EPSILON;

/**
 * The z-index that clips need once some have come to other times or rows. What newly lies over something else is in front of
 * it where its row is the upper one; whatever overlapped before, on the same sides, keeps its order.
 */
export function stackingAfter(
  elements: readonly TimelineElement[],
  placed: ReadonlyMap<string, Placed>,
): { key: string; zIndex: number }[] {
  const layers = elements.flatMap((clip, place): Layer[] => {
    const { start, duration, track: row } = clip;
    return isSound(clip)
      ? []
      : [{ start, duration, row, ...placed.get(keyOf(clip)), clip, place, zIndex: clip.zIndex }];
  });
  /** Whether the first has to lie in front of the second; undefined where they never meet. */
  function order(one: Layer, other: Layer): boolean | undefined {
    const isBeside =
      one.clip.sourceFile === other.clip.sourceFile && one.clip.stackingContextId === other.clip.stackingContextId;
    if (one === other || !isBeside || !meet(one, other)) return undefined;
    const isAbove = one.row < other.row;
    const wasAbove = one.clip.track < other.clip.track;
    const isKept = one.row === other.row || (isAbove === wasAbove && meet(one.clip, other.clip));
    return isKept ? isInFront(before(one), before(other)) : isAbove;
  }

  const rising = layers.filter(({ clip }) => placed.has(keyOf(clip)));
  for (const layer of rising) settle(layer, layers, order);
  // Whoever has to lie in front of one that has risen, rises with it. From the lowest up, each does so once; where rows and
  // picture contradict each other it would never end.
  for (let steps = 0; rising.length > 0 && steps < layers.length * 4; steps += 1) {
    rising.sort((one, other) => other.zIndex - one.zIndex || other.place - one.place);
    const layer = rising.pop()!;
    for (const other of layers) {
      if (order(other, layer) !== true || isInFront(other, layer)) continue;
      other.zIndex = justOver(other, layer);
      rising.push(other);
    }
  }
  return layers.flatMap(({ clip, zIndex }) => (zIndex === clip.zIndex ? [] : [{ key: keyOf(clip), zIndex }]));
}

const justOver = ({ place }: Layer, below: Layer) => below.zIndex + (place > below.place ? 0 : 1);

/**
 * Puts a clip right over what it has to cover, if it lies too low or too high. With nothing below it stays: lower, it could
 * vanish behind the film's own ground.
 */
function settle(
  layer: Layer,
  layers: readonly Layer[],
  order: (one: Layer, other: Layer) => boolean | undefined,
): void {
  const met = layers.flatMap((other) => {
    const isOver = order(layer, other);
    return isOver === undefined ? [] : [{ other, isOver }];
  });
  if (met.every(({ other, isOver }) => isInFront(layer, other) === isOver)) return;
  const below = met.filter(({ isOver }) => isOver).map(({ other }) => justOver(layer, other));
  if (below.length > 0) layer.zIndex = Math.max(...below);
}
