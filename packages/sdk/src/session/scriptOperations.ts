/*
 * Turns operations on a page's animations into a new text of that page. Many handlers build
 * `GsapMutation` objects and send them through `mutate`, which checks their numbers before
 * `mutatePage` applies them. Others take the script's text from `scriptOf`, run a tween writer on
 * it and put the result back with `withScript`, or with `withNew` where a new animation's id has
 * to be reported. Animations are looked up by parsing the page's text afresh, so nothing is kept
 * between operations. A handler that returns nothing leaves it to `runOperation` to take the text
 * from the page.
 */
import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import { parseGsapScriptAcorn } from '@vantora/core/gsap/parseScript.ts';
import type { ArcSegment, GsapKeyframe, TweenMethod, TweenValue, TweenValues } from '@vantora/core/gsap/types.ts';
import { insertKeyframedTween, replaceKeyframes } from '@vantora/core/gsap/writeKeyframes.ts';
import {
  insertTween,
  removeTweenFromScript,
  removeTweensOf,
  updateTweenInScript,
} from '@vantora/core/gsap/writeTweens.ts';
import { mutatePage } from '@vantora/core/source/mutatePage.ts';
import { editTimelineScript, findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import { ownSelectors } from './elementOperations.ts';
import type { SessionPage } from './elements.ts';
import { ValidationFailure, type Handlers, type Outcome } from './operationKinds.ts';

interface TweenFields {
  position?: number | string;
  duration?: number;
  ease?: string;
  properties?: TweenValues;
  /** The same as `properties`, for a tween that also says where it comes from. */
  toProperties?: TweenValues;
  fromProperties?: TweenValues;
  repeat?: number;
  yoyo?: boolean;
  stagger?: number;
}

type Of<Fields = object> = { animationId: string } & Fields;
/**
 * Ties an operation's fields to those of the mutation it becomes, so a change to the mutation's
 * type shows up here at compile time.
 */
type FieldsOf<Type extends GsapMutation['type']> = Omit<Extract<GsapMutation, { type: Type }>, 'type'>;

/** A keyframe's `position` is its place in its tween, in per cent. */
export interface ScriptOperations {
  /**
   * Addresses the keyframe by its index in the parsed list, where the add and remove operations
   * below go by percentage.
   */
  setGsapKeyframe: Of<{ keyframeIndex: number; position?: number; value?: TweenValues; ease?: string }>;
  addGsapKeyframe: Of<{ position: number; value: TweenValues }>;
  removeGsapKeyframe: Of<{ percentage: number }>;
  removeAllKeyframes: Of;
  convertToKeyframes: Of<{ resolvedFromValues?: TweenValues }>;
  materializeKeyframes: Of<{ keyframes: GsapKeyframe[]; easeEach?: string; resolvedSelector?: string }>;
  replaceWithKeyframes: Omit<FieldsOf<'replace-with-keyframes'>, 'keyframes' | 'ease' | 'easeEach'> & {
    keyframes: GsapKeyframe[];
    ease?: string;
  };
  splitIntoPropertyGroups: Of;
  splitAnimations: FieldsOf<'split-animations'>;
  setArcPath: Of<{ config: { enabled?: boolean; autoRotate?: boolean | number; segments?: Partial<ArcSegment>[] } }>;
  updateArcSegment: Of<{ segmentIndex: number; update: Partial<ArcSegment> }>;
  removeArcPath: Of;
  unrollDynamicAnimations: FieldsOf<'unroll-dynamic-animations'>;
  addGsapTween: { target: string; tween: TweenFields & { method: TweenMethod } };
  setGsapTween: Of<{ properties: TweenFields }>;
  removeGsapProperty: Of<{ property: string; from?: boolean }>;
  removeGsapTween: Of;
  deleteAllForSelector: { selector: string };
  addLabel: FieldsOf<'add-label'>;
  removeLabel: FieldsOf<'remove-label'>;
  /** What a planner has worked out, as one operation. A page that has no timeline gets one. */
  changeAnimations: { mutations: readonly GsapMutation[] };
}

export const scriptOperations: Handlers<ScriptOperations> = {
  setGsapKeyframe(page, { animationId, keyframeIndex, position, value = {}, ease }) {
    // Mutations name a keyframe by its percentage, so the index is translated first. An unknown
    // animation, one without keyframes and an index out of range all end here, with the text
    // unchanged.
    const from = animationOf(page, animationId)?.keyframes?.keyframes[keyframeIndex]?.percentage;
    if (from === undefined) return page.html;
    // The update has to come before the move, because it finds the keyframe at its old place. With
    // index 1 at 50 and position 75, the values are written at 50 and the keyframe then goes from
    // 50 to 75.
    return mutate(
      page,
      { type: 'update-keyframe', animationId, percentage: from, properties: value, ease },
      ...(position === undefined ? [] : [{ type: 'move-keyframe', animationId, from, to: position } as const]),
    );
  },
  addGsapKeyframe: (page, { animationId, position, value }) =>
    mutate(page, { type: 'add-keyframe', animationId, percentage: position, properties: value }),
  removeGsapKeyframe: (page, fields) => mutate(page, { ...fields, type: 'remove-keyframe' }),
  removeAllKeyframes: (page, fields) => mutate(page, { ...fields, type: 'freeze-at-keyframe' }),
  convertToKeyframes: (page, { animationId, resolvedFromValues }) =>
    mutate(page, { type: 'convert-to-keyframes', animationId, base: resolvedFromValues }),
  materializeKeyframes: ({ html }, { animationId, keyframes, easeEach, resolvedSelector }) =>
    editTimelineScript(html, (script) => replaceKeyframes(script, animationId, keyframes, easeEach, resolvedSelector)),
  replaceWithKeyframes(page, { animationId, keyframes, ...tween }) {
    // Read before the guard, so a page without a timeline script throws even when there would be
    // nothing to replace.
    const script = scriptOf(page);
    // The selector must still be the one that the caller saw; an id that now belongs to another
    // target, or to no animation, changes nothing.
    if (keyframes.length === 0 || animationOf(page, animationId)?.targetSelector !== tween.targetSelector) return;
    // Sorts a copy, so the caller's list keeps its order: 100, 0, 50 is written as 0, 50, 100.
    const sorted = keyframes.toSorted((one, other) => one.percentage - other.percentage);
    // The new tween goes into the script that the old one has already left, so the two never stand
    // in the result together. The caller has to go on with the id in `meta`.
    return withNew(
      page,
      insertKeyframedTween(removeTweenFromScript(script, animationId), { ...tween, keyframes: sorted }),
    );
  },
  splitIntoPropertyGroups: (page, fields) => mutate(page, { ...fields, type: 'split-into-property-groups' }),
  splitAnimations: (page, fields) => mutate(page, { ...fields, type: 'split-animations' }),

  // An empty config switches the path on, since `enabled` defaults to true. Each segment starts
  // from a curviness of 1, which its own value overrides; without `segments` the mutation carries
  // none.
  setArcPath: (page, { animationId, config: { enabled = true, segments, autoRotate } }) =>
    mutate(page, {
      type: 'set-arc-path',
      animationId,
      enabled,
      autoRotate,
      segments: segments?.map((segment) => ({ curviness: 1, ...segment })),
    }),
  updateArcSegment(page, { animationId, segmentIndex, update }) {
    // An animation that is not found has no path either and ends in the same failure as one whose
    // path is switched off.
    const path = animationOf(page, animationId)?.arcPath;
    if (!path?.enabled) {
      const hint = 'Call setArcPath({ enabled: true }) before updating a segment.';
      throw new ValidationFailure('E_ARC_NOT_ENABLED', `Animation "${animationId}" has no enabled arc path.`, hint);
    }
    const last = path.segments.length - 1;
    // With three segments `last` is 2, so 0 to 2 pass and 3 throws. A path without segments
    // refuses every whole index.
    if (segmentIndex < 0 || segmentIndex > last)
      throw new ValidationFailure('E_INVALID_ARGS', `Segment index ${segmentIndex} is out of range (0..${last}).`);
    return mutate(page, { type: 'update-arc-segment', animationId, segmentIndex, ...update });
  },
  removeArcPath: (page, fields) => mutate(page, { ...fields, type: 'remove-arc-path' }),
  unrollDynamicAnimations: (page, fields) => mutate(page, { ...fields, type: 'unroll-dynamic-animations' }),

  // The target is a scoped id, but the script needs a selector, so the first of the element's own
  // selectors is used. Without an element or a selector nothing is inserted and no id is reported.
  // A tween without a position is put at 0.
  addGsapTween(page, { target, tween: { method, position = 0, ...fields } }) {
    const script = scriptOf(page);
    const element = page.lookUp(target);
    const [targetSelector] = element ? ownSelectors(element) : [];
    if (targetSelector)
      return withNew(page, insertTween(script, { targetSelector, method, position, ...updateOf(fields) }));
  },
  setGsapTween: (page, { animationId, properties }) =>
    withScript(page, updateTweenInScript(scriptOf(page), animationId, updateOf(properties))),
  // `from` decides which list the property is named in: the values that the tween starts from, or
  // its ordinary ones.
  removeGsapProperty: (page, { animationId, property, from }) =>
    withScript(
      page,
      updateTweenInScript(scriptOf(page), animationId, { [from ? 'removedFrom' : 'removed']: [property] }),
    ),
  removeGsapTween: (page, { animationId }) => withScript(page, removeTweenFromScript(scriptOf(page), animationId)),
  deleteAllForSelector: (page, { selector }) => withScript(page, removeTweensOf(scriptOf(page), new Set([selector]))),
  addLabel: (page, fields) => mutate(page, { ...fields, type: 'add-label' }),
  removeLabel: (page, fields) => mutate(page, { ...fields, type: 'remove-label' }),

  // All mutations go in one call, so they are checked together before the first is applied. It
  // does not pass through `scriptOf`, which would throw on a page without a timeline.
  changeAnimations: (page, { mutations }) => mutate(page, ...mutations),
};

function mutate({ html, page }: SessionPage, ...mutations: GsapMutation[]): string {
  // Gathers every bad number before throwing, so the message lists them all and no mutation of the
  // batch is applied when one is bad.
  const unsafe = mutations.flatMap((mutation) => unsafeValuesIn(mutation, mutation.type));
  if (unsafe.length > 0) throw new UnsafeValues(`Mutation contains unsafe values: ${unsafe.join(', ')}`);
  return mutatePage(html, mutations, page);
}

/** Numbers that were measured on something that has no size or place at the moment. */
export class UnsafeValues extends Error {
  override name = 'UnsafeValues';
}

/**
 * Walks objects and arrays down to their numbers and returns the paths of those that are NaN or
 * infinite. An infinite x in the second keyframe of a list might be reported as
 * "type.keyframes.1.properties.x", since array indexes serve as names. Strings, booleans and
 * undefined pass.
 */
function unsafeValuesIn(value: unknown, path: string): string[] {
  if (typeof value === 'number') return Number.isFinite(value) ? [] : [path];
  if (typeof value !== 'object' || value === null) return [];
  return Object.entries(value).flatMap(([name, part]) => unsafeValuesIn(part, `${path}.${name}`));
}

/**
 * For handlers that rewrite an existing script; `animationOf` does not throw when the script is
 * missing.
 */
function scriptOf({ html }: SessionPage): string {
  const script = findTimelineScript(html);
  if (!script) throw new Error('No GSAP script block found in the composition.');
  return script.text;
}

/**
 * The callback ignores the text it is offered and puts in the finished script, so `script` must
 * have been derived from this same page, or other changes would be overwritten.
 */
const withScript = ({ html }: SessionPage, script: string) => editTimelineScript(html, () => script);

/**
 * When the insert reports no new id, the page's text goes back as it was. For
 * `replaceWithKeyframes` that also drops the removal made just before, so the old tween stays.
 */
const withNew = (page: SessionPage, { script, id }: { script: string; id: string }): Outcome =>
  id === '' ? page.html : { html: withScript(page, script), meta: { animationId: id } };

const animationOf = ({ html }: SessionPage, animationId: string) =>
  parseGsapScriptAcorn(findTimelineScript(html)?.text ?? '').animations.find(({ id }) => id === animationId);

function updateOf({ toProperties, properties = {}, ease, repeat, yoyo, stagger, ...rest }: TweenFields) {
  // Only undefined counts as not given: a repeat of 0 and a yoyo of false are kept, so they can
  // overwrite earlier values.
  const extras = Object.entries({ repeat, yoyo, stagger }).filter(([, value]) => value !== undefined);
  // `toProperties` wins outright and is not merged with `properties`. An `ease` or `extras`
  // without content is left out as a key, while `properties` is always there, if need be as an
  // empty object. Position, duration and `fromProperties` pass through in `rest`.
  return {
    ...rest,
    ...(ease && { ease }),
    properties: toProperties ?? properties,
    ...(extras.length > 0 && { extras: Object.fromEntries(extras) as Record<string, TweenValue | boolean> }),
  };
}
