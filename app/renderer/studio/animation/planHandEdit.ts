/** What a hand has done to a layer, as changes of its file. The rules are the tables of `handEditRules.data.ts`. */
import { isRelativeValue } from '@vantora/core/gsap/keyframes.ts';
import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import type { GestureEnd, GestureMode } from '@vantora/studio-contracts/preview/requests.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import { LABELS, MOTION_VALUES, ROADS, type Motion, type RefusalDetail } from './handEditRules.data.ts';
import { relative, type Numbers } from './keyframeAtMoment.ts';
import { valuesNamedBy, valuesWrittenIn } from './layerTweens.ts';
import { planMoment, type Wish } from './planMoment.ts';
import { PlanRefusal } from './planRefusal.ts';
import { chosenEnd, readMoment } from './readMoment.ts';
import { whyFixed, whyNotEditable, type LayerPlan, type ScriptedLayer } from './scriptedLayer.ts';

export type GestureKind = 'move' | 'size' | 'turn' | 'crop';

export const GESTURES: Record<GestureKind, { mode: GestureMode; verb: string; motion?: Motion }> = {
  move: { mode: 'path-offset', verb: 'Move', motion: 'position' },
  size: { mode: 'box-size', verb: 'Resize', motion: 'size' },
  turn: { mode: 'rotation', verb: 'Rotate', motion: 'rotation' },
  crop: { mode: 'crop', verb: 'Crop' },
};

export interface HandEdit extends Omit<GestureEnd, 'handle'> {
  kind: GestureKind;
  /** The whole animation goes along, rather than a moment of it. */
  whole: boolean;
  /** A chosen keyframe, in per cent of its tween. */
  selected?: number | null;
}

export interface HandEditPlan extends LayerPlan {
  label: string;
  /** It holds for one moment of an animation. */
  isKeyframe: boolean;
}

/** Under which name a script is given each part of a motion that it has not changed so far. */
const OWN_VALUES: Record<Motion, readonly string[]> = {
  position: ['x', 'y'],
  rotation: MOTION_VALUES.rotation,
  size: MOTION_VALUES.size,
};
const SIZE_STYLES = /^(?:(?:m(?:in|ax)-)?(?:width|height)|flex-.*)$/;

/** Throws a refusal where the text has no room for it. */
export function planHandEdit(layer: ScriptedLayer, edit: HandEdit): HandEditPlan {
  const { kind, changes, by, whole, selected } = edit;
  const { motion } = GESTURES[kind];
  if (!motion) return planCrop(layer, edit);
  const resting = readMoment(layer, MOTION_VALUES[motion], OWN_VALUES[motion]);
  const moment =
    (!whole && resting.state === 'at-home' && chosenEnd(layer, MOTION_VALUES[motion], selected)) || resting;
  const road = ROADS[moment.state][whole ? 'whole' : 'now'];
  const hasTweens = layer.running.some(({ properties }) =>
    properties.some((name) => MOTION_VALUES[motion].includes(name)),
  );
  const isOfTweens = road === 'moment' ? moment.holders.length > 0 : whole && hasTweens;
  const plan = {
    layer,
    label: LABELS[motion][isOfTweens ? road : 'layer'],
    isKeyframe: road === 'moment' && hasTweens,
  };
  const or = (planned: GsapMutation[] | RefusalDetail) => {
    if (typeof planned !== 'string') return planned;
    const remedy =
      motion === 'position' ? 'Hold Alt to move it with its whole animation, or ask the agent.' : undefined;
    throw new PlanRefusal(layer.of.label, planned, remedy);
  };

  if (road === 'moment') {
    // A crop has grown with its element; all else that the hand has left is the script's to say.
    const crop = changes.filter(({ property }) => property === 'clip-path');
    return { ...plan, changes: crop, mutations: or(planMoment(layer, moment, wishesOf(layer, by), selected)) };
  }
  // A place in the layout lies beneath every tween. An angle and a size do not, once the library has a say in them.
  const isOwn = motion === 'position' || (motion === 'rotation' ? !layer.ownsTransform : moment.state === 'still');
  const comesToIt = motion === 'size' && !whole && layer.written.every(({ method }) => method === 'from');
  if (isOwn || comesToIt) return { ...plan, changes, mutations: [] };
  const amounts: Numbers = motion === 'size' ? { width: by.width, height: by.height } : { rotation: by.angle };
  return {
    ...plan,
    changes: changes.filter(({ property }) => !SIZE_STYLES.test(property)),
    mutations: or(shiftAll(layer, MOTION_VALUES[motion], amounts)),
  };
}

function planCrop(layer: ScriptedLayer, { changes }: HandEdit): HandEditPlan {
  if (layer.running.some(({ properties }) => properties.includes('clipPath')))
    throw new Refusal(`${layer.of.label}'s crop changes with an animation, so the agent changes it.`);
  return { layer, label: 'Crop layer', isKeyframe: false, changes, mutations: [] };
}

function wishesOf(
  { values: now, size }: Pick<ScriptedLayer, 'values' | 'size'>,
  by: Partial<GestureEnd['by']>,
): Wish[] {
  const { x = 0, y = 0, angle = 0, width = 0, height = 0 } = by;
  const wish = (amount: number, perPixel: Numbers, spare?: string): Wish[] => {
    const values = Object.entries(perPixel).map(([name, factor]) => [name, (now[name] ?? 0) + amount * factor]);
    return Math.abs(amount) < 0.01 ? [] : [{ values: Object.fromEntries(values), ...(spare && { spare }) }];
  };
  const percent = (pixels: number) => 100 / Math.max(1, pixels);
  return [
    ...wish(width, { width: 1 }),
    ...wish(height, { height: 1 }),
    ...wish(angle, { rotation: 1, rotate: 1, rotationZ: 1 }),
    ...wish(x, { x: 1, xPercent: percent(size.width + width), left: 1, right: -1 }, 'xPercent'),
    ...wish(y, { y: 1, yPercent: percent(size.height + height), top: 1, bottom: -1 }, 'yPercent'),
  ];
}

/** Every value that the script writes changes by as much, and so does what the layer is before the first of them. */
function shiftAll(layer: ScriptedLayer, wanted: readonly string[], amounts: Numbers): GsapMutation[] | RefusalDetail {
  const { written, running, values, selector } = layer;
  const isConcerned = (names: Iterable<string>) => [...names].some((name) => wanted.includes(name));
  const tweens = written.filter((tween) => isConcerned(valuesNamedBy(tween)));
  const moves = running.filter(({ properties }) => isConcerned(properties));
  const fixed = [...tweens.map(whyFixed), ...moves.map((tween) => whyNotEditable(tween, wanted))].find(Boolean);
  if (fixed) return fixed;
  const hasUnit = (value: number | string) => typeof value === 'string' && !isRelativeValue(value);
  if (tweens.flatMap(valuesWrittenIn).some(([name, value]) => wanted.includes(name) && hasUnit(value)))
    return 'provenance-runtime-dynamic';

  const by = Object.fromEntries(wanted.map((name) => [name, amounts[name] ?? amounts.rotation!]));
  const base = tweens.findLast(({ global }) => global);
  const first = Object.entries(amounts).flatMap(([name, amount]): [string, number | string][] => {
    const was = base?.properties[name];
    if (typeof was === 'number' || Math.abs(amount) < 0.01) return [];
    // Nobody but the library knows what the element's styles make it, once a tween has taken over.
    const before = was === undefined ? 0 : Number(was.replace('=', ''));
    const isKnown = tweens.length === 0;
    return [[name, isKnown ? roundForSource((values[name] ?? 0) + amount) : relative(before + amount)]];
  });
  const properties = Object.fromEntries(first);
  const placing: GsapMutation = base
    ? { type: 'update-properties', animationId: base.id, properties }
    : { type: 'add', targetSelector: selector, method: 'set', position: 0, properties, global: true };
  return [
    ...tweens.map(({ id }) => ({ type: 'shift-values', animationId: id, by }) as const),
    ...(first.length > 0 ? [placing] : []),
  ];
}
