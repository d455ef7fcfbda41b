import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { keyOf } from '../clipKey.ts';
import { isSound } from './clipKind.ts';
import type { RowTarget } from './clipMoves.ts';
import { endOf } from './trims.ts';

interface Layer {
  key: string;
  /** Of two with one z-index, the later in the page lies in front. */
  place: number;
  zIndex: number;
}

const isInFront = (one: Layer, other: Layer) =>
  one.zIndex === other.zIndex ? one.place > other.place : one.zIndex > other.zIndex;

/**
 * A clip that goes up a row comes in front of what it has passed, one that goes down lies behind it. What else overlaps keeps
 * its order. Nothing is lowered: it could vanish behind the film's own ground.
 */
export function stackingAfterMove(
  elements: readonly TimelineElement[],
  moved: TimelineElement,
  { start, target }: { start: Seconds; target: RowTarget },
): { key: string; zIndex: number }[] {
  const row = target.insertRow === null ? target.row : target.insertRow - 0.5;
  if (isSound(moved) || row === moved.track) return [];
  const [from, to] = [Math.min(row, moved.track), Math.max(row, moved.track)];
  const isBeside = (clip: TimelineElement) =>
    !isSound(clip) && clip.sourceFile === moved.sourceFile && clip.stackingContextId === moved.stackingContextId;
  const layers = elements.flatMap((clip, place) =>
    isBeside(clip) ? [{ clip, layer: { key: keyOf(clip), place, zIndex: clip.zIndex } }] : [],
  );
  const own = layers.find(({ clip }) => keyOf(clip) === keyOf(moved));
  if (!own) return [];
  const passed = layers.filter(
    ({ clip }) => clip.track > from && clip.track < to && clip.start < start + moved.duration && endOf(clip) > start,
  );

  /** Who lies in front of whom in the end: as before, but for the clip and what it has passed. */
  const isAbove = new Map<Layer, Layer[]>();
  const passedLayers = new Set(passed.map(({ layer }) => layer));
  for (const { layer, clip } of layers) {
    const below = layers.filter((other) => {
      const isPair = layer === own.layer ? passedLayers.has(other.layer) : other === own && passedLayers.has(layer);
      if (isPair) return row < moved.track === (layer === own.layer);
      return overlaps(clip, other.clip) && isInFront(layer, other.layer);
    });
    isAbove.set(
      layer,
      below.map((other) => other.layer),
    );
  }
  // Raised only as far as need be; whoever lay in front of one that rises, rises with it.
  for (let changed = true, rounds = 0; changed && rounds < layers.length; rounds += 1) {
    changed = false;
    for (const [layer, below] of isAbove) {
      for (const other of below) {
        if (isInFront(layer, other)) continue;
        layer.zIndex = other.zIndex + (layer.place > other.place ? 0 : 1);
        changed = true;
      }
    }
  }
  return layers.flatMap(({ clip, layer }) =>
    layer.zIndex === clip.zIndex ? [] : [{ key: layer.key, zIndex: layer.zIndex }],
  );
}

const overlaps = (one: TimelineElement, other: TimelineElement) =>
  one !== other && one.start < endOf(other) && other.start < endOf(one);
