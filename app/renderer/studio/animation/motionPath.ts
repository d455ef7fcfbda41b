import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import type { TweenValues } from '@vantora/core/gsap/types.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { rounded, setAtMoment, whyNoKeyframe, type WrittenTween } from './keyframeAtMoment.ts';
import { describeTween } from './layerAnimations.ts';
import { planMoment } from './planMoment.ts';
import { PlanRefusal } from './planRefusal.ts';
import { readMoment } from './readMoment.ts';
import { whyNotEditable, type ScriptedLayer } from './scriptedLayer.ts';

const AXES = ['x', 'y'] as const;

/** `index` is the place among the animation's keyframes, `percentage` that in its time. */
export type PathNode = Point & { index: number; percentage: number };

/** The way on which an animation moves its layer, in the script's `x` and `y`. */
export interface MotionPath {
  animationId: string;
  /** Drawn through its nodes in a curve, rather than from one straight to the next. */
  isCurve: boolean;
  nodes: PathNode[];
  /** Where the layer comes from, where no keyframe says so. */
  start?: Point;
}

/** The path to show for a layer: a drawn one first, else the nearest in time; null where none can be changed. */
export function motionPathOf(layer: ScriptedLayer): MotionPath | null {
  const { running, time } = layer;
  const free = running.filter((tween): tween is WrittenTween => whyNotEditable(tween, AXES) === null);
  const rank = ({ source, start, end }: WrittenTween) => (source.arcPath ? -1 : Math.max(0, start - time, time - end));
  const paths = free.toSorted((one, other) => rank(one) - rank(other)).map((tween) => pathOf(layer, tween));
  return paths.find((path) => path !== null) ?? null;
}

function pathOf(layer: ScriptedLayer, tween: WrittenTween): MotionPath | null {
  const { source } = tween;
  const frames = describeTween(source).keyframes.map(({ percentage, properties }) => ({
    percentage,
    // A plain tween tells one of its ends; the other is where the layer happens to be.
    properties: (source.keyframes
      ? properties
      : { ...properties, ...(percentage === 0 ? tween.from : tween.to) }) as TweenValues,
  }));
  const axes = AXES.filter((axis) => frames.some(({ properties }) => typeof properties[axis] === 'number'));
  // On an axis that it does not change, the layer stays where it is.
  const still = { x: layer.values.x ?? 0, y: layer.values.y ?? 0 };
  const nodes = frames.flatMap(({ percentage, properties }, index) => {
    if (axes.length === 0 || !axes.every((axis) => typeof properties[axis] === 'number')) return [];
    return [{ ...still, ...Object.fromEntries(axes.map((axis) => [axis, properties[axis]])), index, percentage }];
  });
  if (nodes.length < 2) return null;
  const start = !source.arcPath && nodes[0]!.percentage > 0 && { ...still, ...pick(tween.from) };
  return { animationId: source.id, isCurve: source.arcPath !== undefined, nodes, ...(start && { start }) };
}

const pick = (values: Record<string, number>) =>
  Object.fromEntries(AXES.flatMap((axis) => (axis in values ? [[axis, values[axis]]] : [])));

/** Moves one node. At an end of its tween, the layer rests there for as long as it did at the old place. */
export function planNodeMove(layer: ScriptedLayer, animationId: string, node: PathNode, to: Point): GsapMutation[] {
  const tween = layer.running.find(({ source }) => source?.id === animationId) as WrittenTween | undefined;
  if (!tween) return [];
  if (tween.source.arcPath) {
    // Named one by one: a point of the browser's has nothing of its own to spread.
    const point = rounded({ x: to.x, y: to.y }) as { x: number; y: number };
    return [{ type: 'move-arc-waypoint', animationId, index: node.index, ...point }];
  }
  const moved = AXES.filter((axis) => Math.abs(to[axis] - node[axis]) >= 0.5);
  const [values, there] = [
    Object.fromEntries(moved.map((axis) => [axis, to[axis]])),
    { ...layer.values, x: node.x, y: node.y },
  ];
  if (moved.length === 0) return [];

  const isStart = node.percentage === 0;
  const resting = { ...layer, values: there, running: layer.running.map((one) => ({ ...one, at: null })) };
  const moment = readMoment({ ...resting, time: isStart ? tween.start - 2e-3 : tween.end + 2e-3 }, AXES);
  const restsThere = isStart
    ? moment.state !== 'waiting' || moment.holders[0]?.source === tween.source
    : node.percentage === 100;
  const wishes = moved.map((axis) => ({ values: { [axis]: to[axis] } }));
  const planned = restsThere
    ? planMoment(resting, moment, wishes)
    : (whyNoKeyframe(tween, node.percentage) ?? setAtMoment(tween, node.percentage, values, there));
  if (typeof planned === 'string') throw new PlanRefusal(layer.of.label, planned);
  return planned;
}
