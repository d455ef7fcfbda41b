import type { TweenValues } from '@vantora/core/gsap/types.ts';
import type { LayerMotion } from '@vantora/studio-contracts/preview/requests.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import type { LayerAnimation } from './layerAnimations.ts';

/** The way on which an animation moves its layer, in the script's `x` and `y`. */
export interface MotionPath {
  animation: LayerAnimation;
  /** Drawn through its nodes in a curve, rather than from one straight to the next. */
  isCurve: boolean;
  /** `index` is the place among the animation's keyframes. */
  nodes: (Point & { index: number })[];
}

/** The path to show for a layer: a drawn one first; null where none moves it, or none can be changed. */
export function motionPathOf(animations: readonly LayerAnimation[], live: LayerMotion): MotionPath | null {
  const free = animations.filter(({ fixed, method }) => fixed === null && method !== 'set');
  for (const animation of [...free.filter(({ path }) => path), ...free.filter(({ path }) => !path)]) {
    const nodes = nodesOf(withLiveEnds(animation, live));
    if (nodes) return { animation, isCurve: animation.path !== undefined, nodes };
  }
  return null;
}

/** A plain tween tells one of its ends; the other is where the layer happens to be. */
function withLiveEnds(animation: LayerAnimation, { tweens }: LayerMotion): TweenValues[] {
  const properties = animation.keyframes.map((frame) => frame.properties);
  const { isKeyframed, start, values } = animation;
  const running = tweens.find((tween) => {
    return Math.abs(tween.start - (start ?? 0)) < 2e-3 && values.some((name) => tween.properties.includes(name));
  });
  if (isKeyframed || !running) return properties;
  const only = (all: Record<string, number>) =>
    Object.fromEntries(values.flatMap((name) => (name in all ? [[name, all[name]!]] : [])));
  return [
    { ...properties[0], ...only(running.from) },
    { ...properties[1], ...only(running.to) },
  ];
}

function nodesOf(frames: readonly TweenValues[]): MotionPath['nodes'] | null {
  const axes = (['x', 'y'] as const).filter((axis) => frames.some((frame) => typeof frame[axis] === 'number'));
  const nodes = frames.flatMap((frame, index) => {
    if (axes.length === 0 || !axes.every((axis) => typeof frame[axis] === 'number')) return [];
    return [{ x: Number(frame.x ?? 0), y: Number(frame.y ?? 0), index }];
  });
  return nodes.length < 2 ? null : nodes;
}
