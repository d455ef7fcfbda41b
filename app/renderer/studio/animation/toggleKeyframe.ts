import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { Point, Seconds } from '@vantora/studio-contracts/units.ts';
import { isNear, rounded, whyNoKeyframe, withKeyframes, type Numbers, type WrittenTween } from './keyframeAtMoment.ts';
import { stretchTo } from './keyframeDrop.ts';
import { describeTween } from './layerAnimations.ts';
import { valuesNamedBy, type LayerTween } from './layerTweens.ts';
import { PlanRefusal } from './planRefusal.ts';
import { repeats, whyFixed, whyNotEditable, type ScriptedLayer } from './scriptedLayer.ts';

/** Pixels. */
const NEAR_WAYPOINT = 6;
/** How long an animation is that begins with its first keyframe. */
const FIRST_SECONDS = 1;

export interface KeyframeToggle {
  label: 'Enable keyframes' | 'Add keyframe' | 'Remove keyframe';
  mutations: GsapMutation[];
}

/** Adds a keyframe at the playhead, or takes the one away that is there, whatever kind of animation the layer has. */
export function toggleKeyframe(layer: ScriptedLayer): KeyframeToggle {
  const { of, written, running, time, values } = layer;
  const free = running.filter((tween): tween is WrittenTween => whyNotEditable(tween, []) === null);
  const distance = ({ start, end }: WrittenTween) => Math.max(0, start - time - 1e-3, time - end - 1e-3);
  const kindOf = ({ source }: WrittenTween) => (source.arcPath ? 0 : source.keyframes ? 1 : 2);
  // The nearest: a tween that reached across another one would take its motion away.
  const [tween] = free.toSorted((one, other) => distance(one) - distance(other) || kindOf(one) - kindOf(other));
  // A path would change its pace, and a repetition its period, if they reached to the playhead: the layer goes on from their end.
  if (tween?.at === null && (tween.source.arcPath || repeats(tween))) {
    const mutations = time > tween.end ? [standing(layer, tween.end, time - tween.end, placeIn(values))] : [];
    return { label: 'Add keyframe', mutations };
  }
  if (tween) return tween.source.arcPath ? toggleWaypoint(layer, tween) : toggleInTween(layer, tween);

  const fixed = running.map((one) => whyNotEditable(one, [])).find(Boolean);
  if (fixed) throw new PlanRefusal(of.label, fixed);
  const sets = written.filter((one) => one.method === 'set' && whyFixed(one) === null);
  const startOf = ({ resolvedStart = 0 }: LayerTween) => resolvedStart;
  const [last] = sets
    .filter((one) => startOf(one) < time - 1e-3)
    .toSorted((one, other) => startOf(other) - startOf(one));
  if (last) return stretchSet(last, time);
  // What will be put somewhere else later goes on to be.
  const [next] = sets
    .filter((one) => startOf(one) > time + 1e-3)
    .toSorted((one, other) => startOf(one) - startOf(other));
  const duration = Math.min(FIRST_SECONDS, next ? startOf(next) - time : Infinity);
  const named = [...(next ? valuesNamedBy(next) : [])].filter((name) => name in values);
  const properties =
    named.length > 0 ? rounded(Object.fromEntries(named.map((name) => [name, values[name]!]))) : placeIn(values);
  return { label: 'Enable keyframes', mutations: [standing(layer, time, duration, properties)] };
}

const placeIn = ({ x = 0, y = 0 }: Numbers) => ({ x: roundForSource(x), y: roundForSource(y) });

/** A new animation that has the same values at both its ends, until one of them is changed. */
export function standing(
  { selector }: Pick<ScriptedLayer, 'selector'>,
  start: Seconds,
  duration: Seconds,
  properties: Numbers,
): GsapMutation {
  return {
    type: 'add-with-keyframes',
    targetSelector: selector,
    position: roundForSource(start),
    duration: roundForSource(duration),
    keyframes: [0, 100].map((percentage) => ({ percentage, properties })),
  };
}

function toggleInTween({ of, time, values }: ScriptedLayer, tween: WrittenTween): KeyframeToggle {
  const { source } = tween;
  const animationId = source.id;
  // Where its start is counted from other tweens, or its length worked out, the running one knows.
  const animation = describeTween({ ...source, resolvedStart: tween.start, duration: tween.duration });
  const there = animation.keyframes.find(({ percentage }) => tween.at !== null && isNear(percentage, tween.at));
  if (there && source.keyframes)
    return {
      label: 'Remove keyframe',
      mutations: [{ type: 'remove-keyframe', animationId, percentage: there.percentage }],
    };

  const named = [...valuesNamedBy(source)].filter((name) => name in values && !/olor|filter|Path|Origin/.test(name));
  const properties = rounded(Object.fromEntries(named.map((name) => [name, values[name]!])));
  const obstacle = whyNoKeyframe(tween, 50) ?? (named.length === 0 ? 'implicit-end-unknown' : null);
  if (obstacle) throw new PlanRefusal(of.label, obstacle);

  const mutations = withKeyframes(tween, values);
  // A plain tween's ease goes between its keyframes, and it runs through them evenly.
  const stretched = tween.at === null && stretchTo(source.keyframes ? animation : { ...animation, ease: 'none' }, time);
  if (stretched) {
    const { duration, remaps } = stretched;
    const position = roundForSource(stretched.position - (source.inspectionTiming?.delay ?? 0));
    mutations.push({ type: 'remap-keyframes', animationId, position, duration, remaps });
  }
  const percentage = stretched ? stretched.placeOf(time) : roundForSource(tween.at ?? (time < tween.start ? 0 : 100));
  if (!there) mutations.push({ type: 'add-keyframe', animationId, percentage, properties });
  return { label: source.keyframes ? 'Add keyframe' : 'Enable keyframes', mutations };
}

/** What was put there at one instant may move from then until now. */
function stretchSet({ id: animationId, resolvedStart = 0 }: LayerTween, time: Seconds): KeyframeToggle {
  return {
    label: 'Add keyframe',
    mutations: [
      { type: 'convert-to-keyframes', animationId },
      { type: 'update-meta', animationId, updates: { duration: roundForSource(time - resolvedStart) } },
    ],
  };
}

/** A drawn path says where, not when: its point is meant where the layer is. Its ends stay. */
function toggleWaypoint({ values }: ScriptedLayer, { source }: WrittenTween): KeyframeToggle {
  const here = placeIn(values);
  const animationId = source.id;
  const points = (source.keyframes?.keyframes ?? []).map(({ properties: { x, y } }) => ({
    x: Number(x),
    y: Number(y),
  }));
  const far = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y);
  const near = points.findIndex((point) => far(point, here) < NEAR_WAYPOINT);
  if (near !== -1) {
    const isEnd = near === 0 || near === points.length - 1;
    return {
      label: 'Remove keyframe',
      mutations: isEnd ? [] : [{ type: 'remove-arc-waypoint', animationId, index: near }],
    };
  }
  const detours = points
    .slice(1)
    .map((to, index) => far(points[index]!, here) + far(here, to) - far(points[index]!, to));
  const index = detours.indexOf(Math.min(...detours)) + 1;
  return { label: 'Add keyframe', mutations: [{ type: 'add-arc-waypoint', animationId, index, ...here }] };
}
