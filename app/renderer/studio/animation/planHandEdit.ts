import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import type { LayerMotion, LiveTween } from '@vantora/studio-contracts/preview/requests.ts';
import { MOTION_VALUES, ROADS, type LayerState, type Motion, type Reason, type Road } from './handEditRules.data.ts';
import { setAtMoment, whyNoKeyframe } from './keyframeAtMoment.ts';
import { valuesNamedBy, type LayerTween } from './layerTweens.ts';

/** Values by their names in the script, as the hand has left them at the playhead. */
export type HandValues = Readonly<Record<string, number>>;

export interface HandEdit {
  motion: Motion;
  values: HandValues;
  /** The whole animation goes along, rather than a moment of it. */
  whole: boolean;
}

export type HandEditPlan = { road: Road; mutations: GsapMutation[] } | { road: 'refused'; reason: Reason };

/** How a movement of the hand is written, given what the script says and what runs. */
export function planHandEdit(tweens: readonly LayerTween[], live: LayerMotion, edit: HandEdit): HandEditPlan {
  const road = ROADS[stateOf(tweens, live, edit.motion)][edit.whole ? 'whole' : 'now'];
  switch (road) {
    case 'beneath':
      return edit.motion === 'position' ? { road, mutations: [] } : shiftAll(tweens, live, edit);
    case 'set':
      return {
        road,
        mutations: [
          {
            type: 'update-properties',
            animationId: setInForce(tweens, live, edit.motion)!.id,
            properties: edit.values,
          },
        ],
      };
    case 'keyframe':
      return addKeyframes(tweens, live, edit);
  }
}

function stateOf(tweens: readonly LayerTween[], live: LayerMotion, motion: Motion): LayerState {
  const moves = live.tweens.filter((tween) => tween.duration > 0 && changes(tween, motion));
  const underWay = moves.filter((tween) => tween.at !== null && !stands(tween, live, motion));
  if (underWay.some(({ properties }) => properties.includes('motionPath'))) return 'on-path';
  if (underWay.length > 0) return 'moving';
  if (moves.length > 0) return 'resting';
  return setInForce(tweens, live, motion) ? 'placed' : 'still';
}

/** A tween that has only just begun, or has all but ended, shows a layer that stands still: nobody means a moment of it. */
function stands({ from, to }: LiveTween, { values }: LayerMotion, motion: Motion): boolean {
  const names = MOTION_VALUES[motion].filter((name) => name in from && name in to);
  const isAt = (end: Record<string, number>) => names.every((name) => Math.abs(end[name]! - (values[name] ?? 0)) < 1);
  return names.length > 0 && (isAt(from) || isAt(to));
}

function changes({ properties }: LiveTween, motion: Motion): boolean {
  const names: readonly string[] = MOTION_VALUES[motion];
  return properties.some((name) => names.includes(name) || (motion === 'position' && name === 'motionPath'));
}

/** The last one before the playhead that speaks of this element alone. */
function setInForce(tweens: readonly LayerTween[], { time }: LayerMotion, motion: Motion): LayerTween | undefined {
  return tweens
    .filter(
      (tween) => tween.method === 'set' && !tween.isShared && !tween.provenance && namesOf(tween, motion).length > 0,
    )
    .filter(({ resolvedStart = 0 }) => resolvedStart <= time + 1e-3)
    .toSorted((one, other) => (one.resolvedStart ?? 0) - (other.resolvedStart ?? 0))
    .at(-1);
}

function namesOf(tween: LayerTween, motion: Motion): string[] {
  const named = valuesNamedBy(tween);
  return MOTION_VALUES[motion].filter((name) => named.has(name));
}

/** A tween overrules the element's own angle and size, so its values go along. */
function shiftAll(tweens: readonly LayerTween[], live: LayerMotion, { motion, values }: HandEdit): HandEditPlan {
  const by = Object.fromEntries(
    Object.entries(values).flatMap(([name, value]) =>
      name in live.values ? [[name, value - live.values[name]!]] : [],
    ),
  );
  const concerned = tweens.filter((tween) => namesOf(tween, motion).length > 0);
  if (concerned.length === 0 && live.tweens.some((tween) => changes(tween, motion)))
    return { road: 'refused', reason: 'source-uneditable' };
  for (const tween of concerned) {
    const reason = whyNoKeyframe(tween, namesOf(tween, motion));
    if (reason) return { road: 'refused', reason };
  }
  return { road: 'beneath', mutations: concerned.map(({ id }) => ({ type: 'shift-values', animationId: id, by })) };
}

/** Each value goes into the tween that changes it now; one that nothing changes goes along with the others. */
function addKeyframes(tweens: readonly LayerTween[], live: LayerMotion, { motion, values }: HandEdit): HandEditPlan {
  const moved = Object.entries(values).filter(([name, value]) => Math.abs(value - (live.values[name] ?? 0)) >= 0.01);
  const running = (name: string) => underWay(live, (tween) => tween.properties.includes(name));
  const any = underWay(live, (tween) => changes(tween, motion));
  const parts = new Map<LiveTween, Record<string, number>>();
  for (const [name, value] of moved) {
    const tween = running(name) ?? any!;
    parts.set(tween, { ...parts.get(tween), [name]: value });
  }
  const mutations: GsapMutation[] = [];
  for (const [tween, part] of parts) {
    const source = sourceOf(tween, tweens);
    const reason = whyNoKeyframe(
      source,
      tween.properties.filter((name) => name in live.values && name in values),
      tween,
    );
    if (!source || reason) return { road: 'refused', reason: reason ?? 'source-uneditable' };
    mutations.push(...setAtMoment(source, tween, part, live.values));
  }
  return { road: 'keyframe', mutations };
}

/** In the midst of a tween rather than at the end of one, and there rather than at the start of the next. */
function underWay({ tweens }: LayerMotion, wanted: (tween: LiveTween) => boolean): LiveTween | undefined {
  const rank = ({ at }: LiveTween) => (at === 100 ? 1 : at === 0 ? 2 : 0);
  return tweens
    .filter((tween) => tween.at !== null && tween.duration > 0 && wanted(tween))
    .toSorted((one, other) => rank(one) - rank(other))[0];
}

/** The call that a running tween comes from. */
export function sourceOf(live: LiveTween, tweens: readonly LayerTween[]): LayerTween | undefined {
  return tweens.find((tween) => {
    const names = [...valuesNamedBy(tween), ...(tween.arcPath ? ['motionPath'] : [])];
    if (tween.method === 'set' || !names.some((name) => live.properties.includes(name))) return false;
    const { resolvedStart, inspectionTiming } = tween;
    return resolvedStart === undefined || Math.abs(resolvedStart + (inspectionTiming?.delay ?? 0) - live.start) < 2e-3;
  });
}
