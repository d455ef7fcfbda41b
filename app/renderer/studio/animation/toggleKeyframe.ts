import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { KEYFRAME_TOLERANCE } from '@vantora/core/gsap/types.ts';
import type { LayerMotion, LiveTween } from '@vantora/studio-contracts/preview/requests.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { Point, Seconds } from '@vantora/studio-contracts/units.ts';
import { REASONS } from './handEditRules.data.ts';
import { baseOf, whyNoKeyframe } from './keyframeAtMoment.ts';
import { stretchTo } from './keyframeDrop.ts';
import { describeTween } from './layerAnimations.ts';
import { valuesNamedBy, type LayerTween } from './layerTweens.ts';
import { sourceOf } from './planHandEdit.ts';

/** Pixels. */
const NEAR_WAYPOINT = 6;
/** How long an animation is that begins with its first keyframe. */
const FIRST_SECONDS = 1;

export interface KeyframeToggle {
  label: 'Enable keyframes' | 'Add keyframe' | 'Remove keyframe';
  mutations: GsapMutation[];
}

interface Layer {
  label: string;
  /** Names it in the script. */
  selector: string;
  tweens: readonly LayerTween[];
  live: LayerMotion;
  time: Seconds;
}

/** Adds a keyframe at the playhead, or takes the one away that is there, whatever kind of animation the layer has. */
export function toggleKeyframe(layer: Layer): KeyframeToggle {
  const { tweens, live, time, selector } = layer;
  const running = (tween: LayerTween) => live.tweens.find((one) => sourceOf(one, [tween]) !== undefined);
  const isOn = (tween: LayerTween) => (running(tween)?.at ?? null) !== null;
  const free = tweens.filter((tween) => whyNoKeyframe(tween, []) === null);
  const wanted = [
    (tween: LayerTween) => tween.arcPath !== undefined,
    (tween: LayerTween) => tween.keyframes !== undefined,
    (tween: LayerTween) => tween.method === 'set',
    () => true,
  ];
  const found = wanted.flatMap((fits) => [...free.filter(isOn), ...free].filter(fits))[0];
  if (found?.arcPath) return toggleWaypoint(found, running(found), live);
  if (found?.method === 'set') return stretchSet(found, time);
  if (found) return toggleInTween(layer, found, running(found));

  const reason = tweens.map((tween) => whyNoKeyframe(tween, [])).find((one) => one !== null);
  if (reason) throw new Refusal(`“${layer.label}” ${REASONS[reason]}. Ask the agent to change it.`);
  const values = { x: roundForSource(live.values.x ?? 0), y: roundForSource(live.values.y ?? 0) };
  return {
    label: 'Enable keyframes',
    mutations: [
      {
        type: 'add-with-keyframes',
        targetSelector: selector,
        position: roundForSource(time),
        duration: FIRST_SECONDS,
        keyframes: [0, 100].map((percentage) => ({ percentage, properties: values })),
      },
    ],
  };
}

function toggleInTween(
  { live, time, label }: Layer,
  tween: LayerTween,
  running: LiveTween | undefined,
): KeyframeToggle {
  const animationId = tween.id;
  const animation = describeTween(tween);
  const convert: GsapMutation[] = tween.keyframes
    ? []
    : [{ type: 'convert-to-keyframes', animationId, base: baseOf(tween, running) }];
  const properties = Object.fromEntries(
    [...valuesNamedBy(tween)].flatMap((name) =>
      name in live.values ? [[name, roundForSource(live.values[name]!)]] : [],
    ),
  );
  if (Object.keys(properties).length === 0) throw new Refusal(`“${label}” ${REASONS['implicit-end-unknown']}.`);

  // A plain tween's ease goes between its keyframes, and it runs through them evenly.
  const stretched = stretchTo(tween.keyframes ? animation : { ...animation, ease: 'none' }, time);
  const { percentage, remap } = stretched
    ? {
        percentage: stretched.placeOf(time),
        remap: [
          {
            type: 'remap-keyframes',
            animationId,
            position: stretched.position,
            duration: stretched.duration,
            remaps: stretched.remaps,
          },
        ] satisfies GsapMutation[],
      }
    : { percentage: roundForSource(running?.at ?? 0), remap: [] };
  const there = stretched
    ? undefined
    : animation.keyframes.find((frame) => Math.abs(frame.percentage - percentage) < KEYFRAME_TOLERANCE);
  if (there && tween.keyframes)
    return {
      label: 'Remove keyframe',
      mutations: [{ type: 'remove-keyframe', animationId, percentage: there.percentage }],
    };
  return {
    label: tween.keyframes ? 'Add keyframe' : 'Enable keyframes',
    mutations: [
      ...convert,
      ...remap,
      ...(there ? [] : [{ type: 'add-keyframe', animationId, percentage, properties } as const]),
    ],
  };
}

/** What was put there at one instant may move from then until now. */
function stretchSet({ id: animationId, resolvedStart = 0 }: LayerTween, time: Seconds): KeyframeToggle {
  const duration = roundForSource(time - resolvedStart);
  return {
    label: 'Enable keyframes',
    mutations: [
      { type: 'convert-to-keyframes', animationId },
      { type: 'update-meta', animationId, updates: { duration: duration > 0 ? duration : FIRST_SECONDS } },
    ],
  };
}

/** A drawn path says where, not when: its point is meant where the layer is. */
function toggleWaypoint(tween: LayerTween, running: LiveTween | undefined, { values }: LayerMotion): KeyframeToggle {
  const animationId = tween.id;
  const points = (tween.keyframes?.keyframes ?? []).map(({ properties }) => ({
    x: Number(properties.x),
    y: Number(properties.y),
  }));
  const here = { x: roundForSource(values.x ?? 0), y: roundForSource(values.y ?? 0) };
  const far = (one: Point, other: Point) => Math.hypot(one.x - other.x, one.y - other.y);
  const near = points.findIndex((point) => far(point, here) < NEAR_WAYPOINT);
  const isEnd = near === 0 || near === points.length - 1;
  if ((running?.at ?? null) === null || isEnd) return { label: 'Remove keyframe', mutations: [] };
  if (near > 0)
    return { label: 'Remove keyframe', mutations: [{ type: 'remove-arc-waypoint', animationId, index: near }] };

  const detours = points.slice(1).map((end, at) => far(points[at]!, here) + far(here, end) - far(points[at]!, end));
  const index = detours.indexOf(Math.min(...detours)) + 1;
  return { label: 'Add keyframe', mutations: [{ type: 'add-arc-waypoint', animationId, index, ...here }] };
}
