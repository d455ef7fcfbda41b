import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import type { DomEditChange } from '@vantora/studio-contracts/edits/domEditChange.ts';
import type { LayerMotion, LiveTween } from '@vantora/studio-contracts/preview/requests.ts';
import type { Reason } from './handEditRules.data.ts';
import { setAtMoment, whyNoKeyframe } from './keyframeAtMoment.ts';
import { valuesNamedBy, type LayerTween } from './layerTweens.ts';
import { sourceOf } from './planHandEdit.ts';

export type AnimatedValues = Readonly<Record<string, number | string>>;

/** Values that a style says as well, while no script does. */
const STYLES: Readonly<Record<string, string>> = { opacity: 'opacity', scale: 'scale' };

export interface ValuesPlan {
  mutations: GsapMutation[];
  changes: DomEditChange[];
}

/**
 * Where typed values go: into the tween that changes them now, as a keyframe; else into the nearest end of the one that
 * decides them, or the `set` that does; else into the element's own style, or a `set` before the timeline.
 */
export function planValues(
  tweens: readonly LayerTween[],
  live: LayerMotion,
  values: AnimatedValues,
  selector: string,
): ValuesPlan | Reason {
  const plan: ValuesPlan = { mutations: [], changes: [] };
  const free: Record<string, number | string> = {};
  for (const [name, value] of Object.entries(values)) {
    const running = decides(live, name);
    const source = running && sourceOf(running, tweens);
    if (running && running.duration > 0) {
      const reason = whyNoKeyframe(source, [name], running);
      if (reason) return reason;
      const at = running.at ?? (running.start > live.time ? 0 : 100);
      if (typeof value === 'number')
        plan.mutations.push(...setAtMoment(source!, { ...running, at }, { [name]: value }, live.values));
      else plan.mutations.push({ type: 'update-property', animationId: source!.id, property: name, value });
      continue;
    }
    const set = tweens.findLast((tween) => tween.method === 'set' && valuesNamedBy(tween).has(name));
    if (set && (set.isShared || set.provenance)) return set.isShared ? 'shared-tween' : 'unroll-required';
    if (set) plan.mutations.push({ type: 'update-property', animationId: set.id, property: name, value });
    else if (Object.hasOwn(STYLES, name))
      plan.changes.push({ type: 'inline-style', property: STYLES[name]!, value: String(value) });
    else free[name] = value;
  }
  if (Object.keys(free).length > 0) {
    plan.mutations.push({
      type: 'add',
      targetSelector: selector,
      method: 'set',
      position: 0,
      properties: free,
      global: true,
    });
  }
  return plan;
}

/** Of all tweens that change a value: the one under way, else the last that has ended, else the first to come. */
function decides({ tweens, time }: LayerMotion, name: string): LiveTween | undefined {
  const all = tweens.filter((tween) => tween.duration > 0 && tween.properties.includes(name));
  const ended = all.filter((tween) => tween.start <= time).toSorted((one, other) => one.start - other.start);
  return all.find(({ at }) => at !== null) ?? ended.at(-1) ?? all.toSorted((one, other) => one.start - other.start)[0];
}
