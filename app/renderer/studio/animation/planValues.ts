import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import type { DomEditChange } from '@vantora/studio-contracts/edits/domEditChange.ts';
import { planMoment } from './planMoment.ts';
import { PlanRefusal } from './planRefusal.ts';
import { readMoment, type Moment } from './readMoment.ts';
import { whyFixed, whyNotEditable, type LayerPlan, type ScriptedLayer } from './scriptedLayer.ts';

export type AnimatedValues = Readonly<Record<string, number | string>>;

/** Values that a style says as well, while no script does. */
const STYLES = new Set(['opacity', 'scale']);

/**
 * Where a typed value goes: into what decides it at the playhead; else into the element's own style, or a `set` before the
 * timeline. One value at a time, since each may change the names of the tweens for the next.
 */
export function planValue(layer: ScriptedLayer, name: string, value: number | string): LayerPlan {
  const moment = readMoment(layer, [name]);
  const { state, holders, set } = moment;
  const isOwn = holders.length === 0 ? !set : state === 'at-home' && holders[0]!.source?.method === 'from';
  if (isOwn && STYLES.has(name) && (name !== 'scale' || !layer.ownsTransform)) {
    const changes: DomEditChange[] = [{ type: 'inline-style', property: name, value: String(value) }];
    return { layer, changes, mutations: [] };
  }
  const planned =
    typeof value === 'number'
      ? planMoment(layer, moment, [{ values: { [name]: value } }])
      : planText(layer, moment, name, value);
  if (typeof planned === 'string') throw new PlanRefusal(layer.of.label, planned);
  return { layer, mutations: planned };
}

/** What is no number has no value between two keyframes that could be read, so it goes to the nearest that says it. */
function planText({ selector }: ScriptedLayer, { state, holders: [tween], set }: Moment, name: string, value: string) {
  const properties = { [name]: value };
  const fixed = tween ? whyNotEditable(tween, [name]) : set && whyFixed(set);
  const source = tween?.source ?? set;
  if (fixed) return fixed;
  if (!source)
    return [
      { type: 'add', targetSelector: selector, method: 'set', position: 0, properties, global: true },
    ] satisfies GsapMutation[];
  const at = state === 'waiting' ? 0 : (tween?.at ?? 100);
  const [nearest] = (source.keyframes?.keyframes ?? [])
    .filter((frame) => name in frame.properties)
    .toSorted((one, other) => Math.abs(one.percentage - at) - Math.abs(other.percentage - at));
  const percentage = nearest?.percentage ?? (source.method === 'from' || at === 0 ? 0 : 100);
  return [{ type: 'update-keyframe', animationId: source.id, percentage, properties }] satisfies GsapMutation[];
}
