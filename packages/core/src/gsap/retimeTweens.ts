/** Tweens that follow a clip when it is moved, stretched or trimmed. */
import type { DocumentView } from '../contract/elements.ts';
import { flattenExpandedTweens, flattenTweensOf } from './flattenTweens.ts';
import { patchScript, setEntries, setPosition } from './scriptPatch.ts';
import type { GsapWriteParse, LocatedTween } from './types.ts';
import { targetMatcher, type ElementCache } from './targetMatcher.ts';
import { withStaggers } from './withStaggers.ts';
import { hasExactStart, isRelative, standsBesideTimeline } from './writeTweens.ts';

interface ShiftPlan {
  kind: 'shift';
  /** One selector or several; a tween that belongs to more than one is changed once. */
  targetSelector: string | readonly string[];
  delta: number;
}

interface ScalePlan {
  kind: 'scale';
  targetSelector: ShiftPlan['targetSelector'];
  oldStart: number;
  oldDuration: number;
  newStart: number;
  newDuration: number;
}

export type PositionPlan = ShiftPlan | ScalePlan;

/** In a function of its own a timeline of the same name may begin anew. */
const isToldByOthers = (parse: GsapWriteParse, tween: LocatedTween) =>
  hasExactStart(parse, tween) && standsBesideTimeline(parse, tween.call);

const toMilliseconds = (seconds: number) => Math.round(seconds * 1000) / 1000;

/** Applies all plans in one pass; `changed` tells for each whether it moved or stretched a tween. */
export function applyPositionPlans(
  script: string,
  plans: readonly PositionPlan[],
  page?: DocumentView,
): { script: string; changed: boolean[] } {
  const changed = plans.map(() => false);
  if (!plans.some(isEffective)) return { script, changed };

  const cache: ElementCache = new Map();
  const matchers = plans.map((plan) =>
    isEffective(plan) ? targetMatcher(plan.targetSelector, page, cache) : () => false,
  );
  /** When each tween that is placed by others has to begin. */
  const relative = new Map<number, number>();
  const patched = patchScript(script, (patch) => {
    const timed = withStaggers(script, patch.parse, page);
    for (const [at, { call, animation }] of patch.parse.located.entries()) {
      const tween = timed.located[at]!;
      const isPlacedByOthers = isRelative(tween);
      const start = isPlacedByOthers ? tween.animation.resolvedStart : (animation.position as number);
      const isKnown = start !== undefined && !animation.global && (!isPlacedByOthers || isToldByOthers(timed, tween));
      let position = isKnown ? start : null;
      let duration = call.method === 'set' ? null : ownDuration(animation.duration, call.varsArg);
      for (const [index, plan] of plans.entries()) {
        if (!matchers[index]!(animation)) continue;
        const moved = position === null ? null : movePosition(plan, position);
        const stretched = duration === null || plan.kind === 'shift' ? duration : stretch(plan, duration);
        if (moved !== position || stretched !== duration) changed[index] = true;
        position = moved;
        duration = stretched;
      }
      if (position !== null && isPlacedByOthers) relative.set(at, position);
      else if (position !== null && position !== animation.position) setPosition(patch, call, position);
      if (duration !== null && duration !== animation.duration) setEntries(patch, call.varsArg, { duration });
    }
    return changed.includes(true);
  });
  return { script: changed.includes(true) ? placeRelatives(patched, relative, page) : patched, changed };
}

/** The same for a script in which loops and helpers may make the tweens: those that a plan moves are written out first. */
export function retimeClips(script: string, plans: readonly PositionPlan[], page?: DocumentView): string {
  const moved = plans.filter(isEffective).flatMap(({ targetSelector }) => targetSelector);
  return applyPositionPlans(flattenTweensOf(script, moved, page), plans, page).script;
}

/**
 * "<0.2", a label, or no place at all: such a tween would stay behind when its own clip is moved, and go along when
 * another's is. Where it no longer begins when it has to, it gets its seconds.
 */
function placeRelatives(script: string, starts: ReadonlyMap<number, number>, page?: DocumentView): string {
  const placed = patchScript(script, (patch) => {
    const { located } = withStaggers(script, patch.parse, page);
    const wrong = [...starts].filter(([at, start]) => {
      const { resolvedStart = NaN } = located[at]!.animation;
      return !(Math.abs(resolvedStart - start) < 0.0005);
    });
    for (const [at, start] of wrong) setPosition(patch, located[at]!.call, toMilliseconds(start));
    return wrong.length > 0;
  });
  // Others may count from those that have just got theirs.
  return placed === script ? script : placeRelatives(placed, starts, page);
}

/** Every tween with its seconds, in place of what it counts from; for whoever is going to move them one by one. */
export function withOwnStarts(script: string, page?: DocumentView): string {
  return patchScript(flattenExpandedTweens(script), (patch) => {
    const timed = withStaggers(patch.script, patch.parse, page);
    const relative = timed.located.filter((tween) => isRelative(tween) && !tween.animation.global);
    const known = relative.filter((tween) => isToldByOthers(timed, tween));
    for (const { call, animation } of known) setPosition(patch, call, toMilliseconds(animation.resolvedStart!));
    return known.length > 0;
  });
}

/** One that the tween has from the timeline's defaults or its keyframes is its own as soon as it is stretched. */
function ownDuration(duration: number | undefined, vars: { type: string }): number | null {
  return duration !== undefined && duration > 0 && vars.type === 'ObjectExpression' ? duration : null;
}

function isEffective(plan: PositionPlan): boolean {
  if (plan.targetSelector.length === 0) return false;
  if (plan.kind === 'shift') return Number.isFinite(plan.delta) && plan.delta !== 0;
  const { oldStart, oldDuration, newStart, newDuration } = plan;
  if (oldStart === newStart && oldDuration === newDuration) return false;
  return [oldStart, newStart].every(Number.isFinite) && oldDuration > 0 && newDuration > 0 && newDuration < Infinity;
}

function movePosition(plan: PositionPlan, position: number): number {
  if (plan.kind === 'shift') return Math.max(0, toMilliseconds(position + plan.delta));
  const ratio = plan.newDuration / plan.oldDuration;
  return Math.max(0, toMilliseconds(plan.newStart + (position - plan.oldStart) * ratio));
}

function stretch({ oldDuration, newDuration }: ScalePlan, duration: number): number {
  return Math.max(0.001, toMilliseconds(duration * (newDuration / oldDuration)));
}

export function shiftPositionsInScript(
  script: string,
  targetSelector: string | readonly string[],
  delta: number,
  page?: DocumentView,
): string {
  return applyPositionPlans(script, [{ kind: 'shift', targetSelector, delta }], page).script;
}
