import { readLanes, type LanePoint } from '@vantora/core/lanes/automation.ts';
import { readChain } from '@vantora/core/lanes/effectChain.ts';
import { automationTargetRange, type TargetRange } from '@vantora/core/lanes/targetRange.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { REFUSALS } from '../animation/handEditRules.data.ts';
import { keyframeMarkers, type KeyframeMarker } from '../animation/keyframeMarkers.ts';
import type { LayerAnimation } from '../animation/layerAnimations.ts';
import { keyOf } from '../clipKey.ts';

interface KeyframeLane {
  kind: 'keyframes';
  id: string;
  name: string;
  markers: KeyframeMarker[];
  /** Why they stay as they are, by the animation's id; it follows the clip's name. */
  fixed: ReadonlyMap<string, string>;
  /** How each animation runs where a keyframe says nothing else. */
  eases: ReadonlyMap<string, string>;
}

export interface EnvelopeLane {
  kind: 'envelope';
  /** What it moves: "volume", "rate", an effect's parameter. */
  id: string;
  name: string;
  range: TargetRange;
  points: LanePoint[];
}

/** What changes over a clip's time, a lane for each value. */
export type ClipLane = KeyframeLane | EnvelopeLane;

/** Values that the eye takes for one. */
const together: Record<string, readonly string[]> = {
  Position: ['x', 'y', 'xPercent', 'yPercent', 'left', 'top'],
  Size: ['scale', 'scaleX', 'scaleY', 'width', 'height'],
  Rotation: ['rotation', 'rotate', 'rotationX', 'rotationY'],
  Opacity: ['opacity', 'autoAlpha'],
};
const laneOf = (value: string): string =>
  Object.keys(together).find((name) => together[name]!.includes(value)) ??
  value.replaceAll(/([A-Z])/g, ' $1').replace(/^./, (first) => first.toUpperCase());

/** The points of a drawn path follow from its length: none has a time or an ease of its own. */
const fixedIn = (animations: readonly LayerAnimation[], showsPlace: boolean): KeyframeLane['fixed'] =>
  new Map(
    animations.flatMap(({ id, fixed, path }) => {
      const why = fixed ?? (path && showsPlace ? REFUSALS['drawn-path'][1] : null);
      return why === null ? [] : [[id, why]];
    }),
  );

export function keyframeLanes(animations: readonly LayerAnimation[], clip: TimelineElement): ClipLane[] {
  const names = new Set(animations.flatMap(({ values }) => values.map(laneOf)));
  return [...names].map((name) => {
    const own = animations
      .filter(({ values }) => values.some((value) => laneOf(value) === name))
      .map((animation) => ({
        ...animation,
        keyframes: animation.keyframes.filter(({ properties }) =>
          Object.keys(properties).some((value) => laneOf(value) === name),
        ),
      }));
    const eases = new Map(own.map(({ id, usualEase }) => [id, usualEase]));
    return {
      kind: 'keyframes',
      id: name,
      name,
      markers: keyframeMarkers(own, clip),
      fixed: fixedIn(own, name === 'Position'),
      eases,
    };
  });
}

/** Every keyframe of a clip in one lane, whatever it changes; undefined for one that does not move. */
export function allKeyframes(animations: readonly LayerAnimation[], clip: TimelineElement): KeyframeLane | undefined {
  const markers = keyframeMarkers(animations, clip).filter(({ percentage }) => percentage >= 0 && percentage <= 100);
  if (markers.length === 0) return undefined;
  const eases = new Map(animations.map(({ id, usualEase }) => [id, usualEase]));
  return { kind: 'keyframes', id: 'all', name: clip.label, markers, fixed: fixedIn(animations, true), eases };
}

/** What the open lanes of a group are known by, among those of the clips. */
export const groupKey = (id: string) => `group ${id}`;

type Sounding = Pick<TimelineElement, 'automation' | 'fxChain'>;

/** The lanes that a sound or a group of them has, and one for its volume in any case. */
export function envelopeLanes({ automation, fxChain }: Sounding): EnvelopeLane[] {
  const chain = readChain(fxChain ?? null);
  const written = readLanes(automation);
  const all = written.some(({ target }) => target === 'volume')
    ? written
    : [{ target: 'volume', points: [] }, ...written];
  return all.flatMap(({ target, points }) => {
    const range = automationTargetRange(target, chain);
    return range ? [{ kind: 'envelope', id: target, name: range.label, range, points } as const] : [];
  });
}

export const LANE_HEIGHTS: Record<ClipLane['kind'], number> = { keyframes: 22, envelope: 52 };

/** One lane of a row, with what the row's open clips have in it. */
export interface RowLane {
  id: string;
  name: string;
  height: number;
  entries: { clip: TimelineElement; lane: ClipLane }[];
}

export function rowLanes(
  clips: readonly TimelineElement[],
  lanesOf: ReadonlyMap<string, readonly ClipLane[]>,
): RowLane[] {
  const lanes = new Map<string, RowLane>();
  for (const clip of clips) {
    for (const lane of lanesOf.get(keyOf(clip)) ?? []) {
      const { id, name, kind } = lane;
      const row = lanes.get(id) ?? { id, name, height: LANE_HEIGHTS[kind], entries: [] };
      row.entries.push({ clip, lane });
      lanes.set(id, row);
    }
  }
  return [...lanes.values()];
}
