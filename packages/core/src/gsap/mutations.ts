/** Changes of animation scripts as data: what pages send, checked, and how each is carried out. */
import { z } from 'zod';
import type { DocumentView } from '../contract/elements.ts';
import { copyTweensToSelector, splitElementAnimations } from './cutTweens.ts';
import { flattenExpandedTweens } from './flattenTweens.ts';
import { freezeAtEndKeyframe } from './freezeTween.ts';
import { carryKeyframeTrims, syncStartHolds } from './keyframeUpkeep.ts';
import { addLabelToScript, removeLabelFromScript } from './labels.ts';
import { splitTweenByPropertyGroup, unrollDynamicTweens } from './reshapeTweens.ts';
import { applyPositionPlans, type PositionPlan } from './retimeTweens.ts';
import { shiftTweenValues } from './shiftValues.ts';
import { RAW_PREFIX } from './types.ts';
import {
  convertTweenToKeyframes,
  insertKeyframedTween,
  moveKeyframe,
  remapKeyframes,
  removeKeyframe,
  replaceKeyframes,
  replaceWithKeyframes,
  setKeyframe,
  updateKeyframe,
  updateKeyframeEases,
} from './writeKeyframes.ts';
import {
  insertArcWaypoint,
  moveArcWaypoint,
  removeArcWaypoint,
  removeMotionPath,
  setMotionPath,
  updateArcSegment,
} from './writeMotionPath.ts';
import { insertTween, removeTweenFromScript, removeTweensOf, updateTweenInScript } from './writeTweens.ts';

/**
 * For names and selectors that must not be empty. An empty one is refused when the mutation is
 * read, before any script is touched.
 */
const text = z.string().min(1);
const value = z.union([z.number(), z.string()]);
const values = z.record(z.string(), value);
const position = z.union([z.number(), z.string()]);
/**
 * Both ends are allowed. Keyframes outside 0 to 100 cannot come in by a mutation, though a script
 * may contain them.
 */
const percentage = z.number().min(0).max(100);
const keyframe = z.object({ percentage, properties: values, ease: z.string().optional() });
const animationId = text;
/**
 * Unlike the values of properties, these may be true or false as well.
 */
const extras = z.record(z.string(), z.union([value, z.boolean()]));
const point = z.object({ x: z.number(), y: z.number() });
/**
 * Serves twice: its shape is part of `update-arc-segment`, and `applyGsapMutation` parses with it
 * again to pick out these three entries.
 */
const segment = z.object({ curviness: z.number().optional(), cp1: point.optional(), cp2: point.optional() });
/** A clip without a selector has no tweens to take along; that does not fail the edit it is moved in. */
const clipSelector = z.string().default('');
/** Measured on something that has no place at the moment, it is no number, and moves nothing. */
const measured = z.number().catch(NaN);
/**
 * One shift, used alone and as an element of the batch, so that both forms accept the same.
 */
const shift = z.object({ targetSelector: clipSelector, delta: measured });
/**
 * What a whole keyframed tween needs, shared by adding one and by replacing one. An empty list of
 * keyframes is refused.
 */
const keyframed = z.object({
  targetSelector: text,
  position,
  duration: z.number().min(0),
  keyframes: z.array(keyframe).min(1),
  ease: z.string().optional(),
  easeEach: z.string().optional(),
});

/**
 * `type` chooses the one shape that the rest is checked against. Entries that the shape does not
 * name are dropped, and defaults are filled in, so the code that carries a mutation out sees
 * `position: 0` where an `add` came without one.
 */
const gsapMutation = z.discriminatedUnion('type', [
  z.object({
    type: z.literal('add'),
    targetSelector: text,
    method: z.enum(['to', 'from', 'fromTo', 'set']),
    position: position.default(0),
    duration: z.number().min(0).optional(),
    ease: z.string().optional(),
    properties: values.default({}),
    fromProperties: values.optional(),
    extras: extras.optional(),
    global: z.boolean().optional(),
  }),
  z.object({ type: z.literal('add-with-keyframes'), ...keyframed.shape }),
  z.object({ type: z.literal('shift-positions'), ...shift.shape }),
  z.object({ type: z.literal('shift-positions-batch'), shifts: z.array(shift) }),
  z.object({
    type: z.literal('scale-positions'),
    targetSelector: clipSelector,
    oldStart: measured,
    oldDuration: measured,
    newStart: measured,
    newDuration: measured,
  }),
  z.object({
    type: z.literal('update-properties'),
    animationId,
    properties: values,
    fromProperties: values.optional(),
  }),
  z.object({ type: z.literal('update-property'), animationId, property: text, value }),
  z.object({
    type: z.literal('update-meta'),
    animationId,
    updates: z.object({
      position: position.optional(),
      duration: z.number().min(0).optional(),
      ease: z.string().optional(),
      easeEach: z.string().optional(),
      resetKeyframeEases: z.boolean().optional(),
      extras: extras.optional(),
    }),
  }),
  z.object({ type: z.literal('shift-values'), animationId, by: z.record(z.string(), z.number()) }),
  z.object({ type: z.literal('remove-property'), animationId, property: text, from: z.boolean().optional() }),
  z.object({ type: z.literal('delete-all-for-selector'), targetSelector: text }),
  z.object({ type: z.literal('delete'), animationId }),
  z.object({
    type: z.enum(['add-keyframe', 'update-keyframe']),
    animationId,
    percentage,
    properties: values,
    ease: z.string().optional(),
    backfillDefaults: values.optional(),
  }),
  z.object({
    type: z.literal('materialize-keyframes'),
    animationId,
    keyframes: z.array(keyframe),
    easeEach: z.string().optional(),
    resolvedSelector: text.optional(),
  }),
  z.object({ type: z.literal('remove-keyframe'), animationId, percentage }),
  z.object({ type: z.literal('move-keyframe'), animationId, from: percentage, to: percentage }),
  z.object({
    type: z.literal('remap-keyframes'),
    animationId,
    position: z.number(),
    duration: z.number(),
    remaps: z.array(z.object({ from: percentage, to: percentage })),
  }),
  z.object({
    type: z.literal('convert-to-keyframes'),
    animationId,
    base: values.optional(),
    duration: z.number().optional(),
  }),
  z.object({ type: z.literal('replace-with-keyframes'), animationId, ...keyframed.shape }),
  z.object({ type: z.literal('freeze-at-keyframe'), animationId }),
  z.object({
    type: z.literal('set-arc-path'),
    animationId,
    enabled: z.boolean().default(true),
    segments: z.array(segment).optional(),
    autoRotate: z.union([z.boolean(), z.number()]).optional(),
  }),
  z.object({ type: z.literal('update-arc-segment'), animationId, segmentIndex: z.int().min(0), ...segment.shape }),
  z.object({ type: z.literal('move-arc-waypoint'), animationId, index: z.int().min(0), ...point.shape }),
  z.object({ type: z.literal('add-arc-waypoint'), animationId, index: z.int().min(1), ...point.shape }),
  z.object({ type: z.literal('remove-arc-waypoint'), animationId, index: z.int().min(1) }),
  z.object({ type: z.literal('remove-arc-path'), animationId }),
  z.object({ type: z.literal('split-into-property-groups'), animationId }),
  z.object({ type: z.literal('split-animations'), originalId: text, newId: text, splitTime: z.number() }),
  z.object({ type: z.literal('copy-animations'), sourceSelector: text, targetSelector: text, shift: z.number() }),
  z.object({
    type: z.literal('unroll-dynamic-animations'),
    animationId,
    elements: z.array(z.object({ selector: text, keyframes: z.array(keyframe), easeEach: z.string().optional() })),
  }),
  z.object({ type: z.literal('flatten-expanded') }),
  z.object({ type: z.literal('add-label'), name: text, position }),
  z.object({ type: z.literal('remove-label'), name: text }),
]);

/**
 * Derived from the schema, so the two cannot drift apart. A new shape above also needs its case in
 * `applyGsapMutation`.
 */
export type GsapMutation = z.infer<typeof gsapMutation>;

/** The mutation, or a sentence on why it is none. Source text never comes in by this way. */
export function readGsapMutation(input: unknown): GsapMutation | string {
  // Read by hand before the schema is asked, because the sentences below begin with it.
  const type = typeof input === 'object' && input !== null && 'type' in input ? input.type : undefined;
  if (typeof type !== 'string' || type === '') return 'mutation type required';
  // Has to come before the parsing: to the schema such a text is a string like any other, and
  // entries that it would silently drop are searched here too.
  if (holdsRawSource(input)) return 'raw JavaScript expressions are not accepted';
  const read = gsapMutation.safeParse(input);
  if (read.success) return read.data;
  // Only the first complaint is told, even if there are more.
  const [issue] = read.error.issues;
  // A path of length 1 means that `shifts` itself is missing or no array. A fault inside one of
  // its elements has a longer path and gets the general sentence.
  if (type === 'shift-positions-batch' && issue?.path[0] === 'shifts' && issue.path.length === 1) {
    return 'shift-positions-batch requires a `shifts` array';
  }
  // An `add` with the method "eval" gives a sentence that starts with "add: method".
  return `${type}: ${issue?.path.join('.') ?? ''} ${issue?.message ?? 'unreadable'}`;
}

function holdsRawSource(input: unknown): boolean {
  // Blanks before the prefix do not hide it.
  if (typeof input === 'string') return input.trimStart().startsWith(RAW_PREFIX);
  // Looks at keys as well as values, at any depth. `flat` undoes just the pairs of key and value;
  // a value that is itself an array or object is opened by the next call. Numbers, booleans and
  // null end the search with false.
  return typeof input === 'object' && input !== null && Object.entries(input).flat().some(holdsRawSource);
}

/**
 * Brings the three ways to move tweens into one form: a single shift is treated as a batch of one,
 * and a stretch becomes one plan of its own kind. A batch thus reaches `applyPositionPlans` as one
 * list, in one call.
 */
function plansOf(
  mutation: Extract<GsapMutation, { type: 'shift-positions' | 'shift-positions-batch' | 'scale-positions' }>,
): PositionPlan[] {
  if (mutation.type === 'scale-positions') return [{ ...mutation, kind: 'scale' }];
  const shifts = mutation.type === 'shift-positions' ? [mutation] : mutation.shifts;
  return shifts.map(({ targetSelector, delta }) => ({ kind: 'shift', targetSelector, delta }));
}

/** One edit of a person. Ids are those that the script has when their mutation's turn comes. */
export function applyGsapMutations(script: string, mutations: readonly GsapMutation[], page?: DocumentView): string {
  // Each mutation works on the text that the one before it left. After a deletion, a later id must
  // therefore fit the shortened script and not the first one.
  const changed = mutations.reduce((text, mutation) => applyGsapMutation(text, mutation, page), script);
  // Nothing was changed, so the upkeep below is skipped and the script comes back exactly as it
  // was.
  if (changed === script) return script;
  // Needs the script from before all the mutations beside the final one. It runs ahead of the
  // holds, which are then worked out on its result.
  const trimmed = carryKeyframeTrims(script, changed);
  // A clip that is only moved or stretched looks as it did: no hold is added for it.
  const onlyRetimes = mutations.every(({ type }) => /^(?:shift|scale)-positions/.test(type));
  // The first argument is the state to compare with. After a mere move it is the trimmed script
  // itself, so before and after are the same; one mutation of another type in the list is enough
  // to compare with the original script.
  return syncStartHolds(onlyRetimes ? trimmed : script, trimmed, page);
}

/**
 * Answers the changed script, or the same one where nothing applies. `page`: lets the tweens inside a clip move with
 * it.
 */
export function applyGsapMutation(script: string, mutation: GsapMutation, page?: DocumentView): string {
  // Carries out a single mutation, without the upkeep that `applyGsapMutations` adds at the end.
  // Each case hands the values to one function and answers its text; those that answer an object
  // have their `script` taken out.
  switch (mutation.type) {
    case 'add':
      return insertTween(script, mutation).script;
    case 'add-with-keyframes':
      return insertKeyframedTween(script, mutation).script;
    case 'shift-positions':
    case 'shift-positions-batch':
    case 'scale-positions':
      // The three types differ only in the plans made from them. This is the one case that uses
      // `page`.
      return applyPositionPlans(script, plansOf(mutation), page).script;
    case 'update-properties':
      return updateTweenInScript(script, mutation.animationId, {
        properties: mutation.properties,
        fromProperties: mutation.fromProperties,
      });
    case 'update-property':
      // Builds an object with a single entry: property "x" and value 5 become `{ x: 5 }`, and the
      // update goes the same way as one of many properties.
      return updateTweenInScript(script, mutation.animationId, { properties: { [mutation.property]: mutation.value } });
    case 'update-meta':
      // Two steps, from the inside out: first the settings of the tween, then the eases of its
      // keyframes in the text that results. Both get the same `updates`, which may hold entries
      // for either step.
      return updateKeyframeEases(
        updateTweenInScript(script, mutation.animationId, mutation.updates),
        mutation.animationId,
        mutation.updates,
      );
    case 'shift-values':
      return shiftTweenValues(script, mutation.animationId, mutation.by);
    case 'remove-property':
      // `from` chooses the key: `removedFrom` when it is true, and `removed` when it is false or
      // absent.
      return updateTweenInScript(script, mutation.animationId, {
        [mutation.from ? 'removedFrom' : 'removed']: [mutation.property],
      });
    case 'delete-all-for-selector':
      // The function takes a set of selectors; here it holds one.
      return removeTweensOf(script, new Set([mutation.targetSelector]));
    case 'delete':
      return removeTweenFromScript(script, mutation.animationId);
    case 'add-keyframe':
      return setKeyframe(
        script,
        mutation.animationId,
        mutation.percentage,
        mutation.properties,
        mutation.ease,
        mutation.backfillDefaults,
      );
    case 'update-keyframe':
      return updateKeyframe(script, mutation.animationId, mutation.percentage, mutation.properties, mutation.ease);
    case 'materialize-keyframes':
      return replaceKeyframes(
        script,
        mutation.animationId,
        mutation.keyframes,
        mutation.easeEach,
        mutation.resolvedSelector,
      );
    case 'remove-keyframe':
      return removeKeyframe(script, mutation.animationId, mutation.percentage);
    case 'move-keyframe':
      return moveKeyframe(script, mutation.animationId, mutation.from, mutation.to);
    case 'remap-keyframes':
      return remapKeyframes(script, mutation.animationId, mutation.position, mutation.duration, mutation.remaps);
    case 'convert-to-keyframes':
      return convertTweenToKeyframes(script, mutation.animationId, mutation.base, mutation.duration);
    case 'replace-with-keyframes':
      // The mutation itself is passed on, as it carries the shared entries of a keyframed tween
      // beside its id.
      return replaceWithKeyframes(script, mutation.animationId, mutation);
    case 'freeze-at-keyframe':
      return freezeAtEndKeyframe(script, mutation.animationId);
    case 'set-arc-path':
      // `enabled` is true unless it was sent as false, so leaving it out sets the path. False does
      // the same as `remove-arc-path`.
      return mutation.enabled
        ? setMotionPath(script, mutation.animationId, mutation)
        : removeMotionPath(script, mutation.animationId);
    case 'update-arc-segment':
      // Parsing again drops `type`, `animationId` and `segmentIndex`, so that only curviness and
      // control points reach the script. It cannot fail, since the same shape has been checked on
      // the way in.
      return updateArcSegment(script, mutation.animationId, mutation.segmentIndex, segment.parse(mutation));
    case 'move-arc-waypoint':
      // Index 0 is allowed here, so the start of the path can be moved.
      return moveArcWaypoint(script, mutation.animationId, mutation.index, { x: mutation.x, y: mutation.y });
    case 'add-arc-waypoint':
      // The index is at least 1, so nothing can be put in before the start.
      return insertArcWaypoint(script, mutation.animationId, mutation.index, { x: mutation.x, y: mutation.y });
    case 'remove-arc-waypoint':
      // The index is at least 1 here too: the start of the path cannot be removed by this
      // mutation.
      return removeArcWaypoint(script, mutation.animationId, mutation.index);
    case 'remove-arc-path':
      return removeMotionPath(script, mutation.animationId);
    case 'split-into-property-groups':
      return splitTweenByPropertyGroup(script, mutation.animationId).script;
    case 'split-animations':
      return splitElementAnimations(script, mutation).script;
    case 'copy-animations':
      // Unlike a split, which goes by ids, this goes by selectors, and `shift` may be negative as
      // far as the schema is concerned.
      return copyTweensToSelector(script, mutation.sourceSelector, mutation.targetSelector, mutation.shift);
    case 'unroll-dynamic-animations':
      return unrollDynamicTweens(script, mutation.animationId, mutation.elements);
    case 'flatten-expanded':
      // Has no id, because it concerns the script as a whole.
      return flattenExpandedTweens(script);
    case 'add-label':
      // Adding a name that exists moves that label, so sending the same mutation twice leaves one
      // label.
      return addLabelToScript(script, mutation.name, mutation.position);
    case 'remove-label':
      return removeLabelFromScript(script, mutation.name);
  }
}
