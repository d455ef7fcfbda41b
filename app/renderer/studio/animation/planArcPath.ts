import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { idWithKeyframes } from '@vantora/core/gsap/scriptPatch.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { Point } from '@vantora/studio-contracts/units.ts';
import { whyNoKeyframe, withKeyframes, type WrittenTween } from './keyframeAtMoment.ts';
import { readLayerTweens } from './layerTweens.ts';
import { PlanRefusal } from './planRefusal.ts';
import { whyNotEditable, writePlans, type ScriptedLayer } from './scriptedLayer.ts';

/** Gives a plain tween its keyframes; nothing for one that has them. */
export function planConversion({ of, running, values }: ScriptedLayer, animationId: string): GsapMutation[] {
  const tween = running.find(({ source }) => source?.id === animationId) as WrittenTween | undefined;
  if (!tween) return [{ type: 'convert-to-keyframes', animationId }];
  if (tween.source.keyframes) return [];
  const obstacle = whyNotEditable(tween, []) ?? whyNoKeyframe(tween, 50);
  if (obstacle) throw new PlanRefusal(of.label, obstacle);
  return withKeyframes(tween, values);
}

/** A curve needs both of its coordinates at every keyframe. One that a keyframe leaves out is as it was before. */
export function planArcPath(layer: ScriptedLayer, html: string, animationId: string): GsapMutation[] {
  const converting = planConversion(layer, animationId);
  const keyed = readLayerTweens(writePlans(html, [{ layer, mutations: converting }]), layer.of);
  const { ease: own = 'none', keyframes } = keyed.find(({ id }) => id === idWithKeyframes(animationId)) ?? {};
  let { x = 0, y = 0 }: Partial<Record<string, number | string>> = layer.values;
  const places = (keyframes?.keyframes ?? []).map(({ percentage, properties }) => {
    ({ x = x, y = y } = properties);
    return { percentage, properties: { x, y } };
  });
  const points = places.flatMap(({ properties }) =>
    typeof properties.x === 'number' && typeof properties.y === 'number' ? [{ x: properties.x, y: properties.y }] : [],
  );
  if (points.length < Math.max(2, places.length)) throw new PlanRefusal(layer.of.label, 'relative-values');
  // The curve has no keyframes left that could ease it; of several ways, each had its own.
  const ease = places.length === 2 && own === 'none' && keyframes?.easeEach;
  return [
    ...converting,
    ...places.map((place): GsapMutation => ({ type: 'update-keyframe', animationId, ...place })),
    ...(ease ? [{ type: 'update-meta', animationId, updates: { ease } } as const] : []),
    { type: 'set-arc-path', animationId, enabled: true },
    // Through two points no curve goes but a straight line.
    ...(points.length === 2 ? [{ type: 'add-arc-waypoint', animationId, index: 1, ...overhead(points) } as const] : []),
  ];
}

/** The highest point of an arc between two places; beside them where one lies above the other. */
function overhead([from, to]: readonly Point[]): Point {
  const [dx, dy] = [to!.x - from!.x, to!.y - from!.y];
  const side = dx < 0 ? -1 : 1;
  return {
    x: roundForSource((from!.x + to!.x) / 2 + (side * dy) / 4),
    y: roundForSource((from!.y + to!.y) / 2 - (side * dx) / 4),
  };
}
