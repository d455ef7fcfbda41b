/** What the writers of keyframes share: a tween's keyframes as percentages, ready to be patched. */
import type { AnyNode, ObjectExpression, Property } from 'acorn';
import { keyOf } from './evaluate.ts';
import { framesAsPercentages, hasReadAllKeyframes, isRelativeValue, percentageOfKey } from './keyframes.ts';
import { entriesOf } from './readTween.ts';
import {
  findEntry,
  findTween,
  parseForWrite,
  patchTween,
  removeEntries,
  says,
  setEntries,
  type ScriptPatch,
} from './scriptPatch.ts';
import type { GsapAnimation, LocatedTween, TweenValues } from './types.ts';
import { keyframesText, textLiteral } from './writtenForms.ts';

export interface Frame {
  percentage: number;
  entry: Property;
}

/**
 * Undefined both where the script cannot be parsed and where no tween has this id.
 */
export function tweenIn(script: string, id: string): GsapAnimation | undefined {
  const parse = parseForWrite(script);
  return (parse && findTween(parse, id))?.animation;
}

/**
 * What an edit works on. The nodes come from the script after its keyframes were turned into
 * percentages, so their offsets fit only the patch that is passed along with them.
 */
interface Frames {
  tween: LocatedTween;
  vars: AnyNode;
  /** The object that holds one entry for each percentage. */
  record: ObjectExpression;
  frames: Frame[];
}

/**
 * Brings list keyframes into percentage form first, so that `edit` has to deal with one form only.
 * `edit` returns whether it has changed anything.
 */
export function editFrames(script: string, id: string, edit: (patch: ScriptPatch, frames: Frames) => boolean): string {
  const prepared = arrayKeyframesToPercentages(script, id);
  const edited = patchTween(prepared, id, (patch, tween) => {
    const { varsArg: vars } = tween.call;
    const record = findEntry(vars, 'keyframes')?.value;
    if (tween.animation.hasUnresolvedKeyframes || record?.type !== 'ObjectExpression') return false;
    // Spreads and keys that are no percentage get no frame, but they are still in `record`.
    const frames = record.properties.flatMap((entry): Frame[] => {
      const percentage = entry.type === 'Property' ? percentageOfKey(keyOf(entry) ?? '') : null;
      return entry.type === 'Property' && percentage !== null ? [{ percentage, entry }] : [];
    });
    // The entries may be written in any order; the edit gets them by time, while the text keeps
    // its order.
    frames.sort((a, b) => a.percentage - b.percentage);
    return edit(patch, { tween, vars, record, frames });
  });
  // If the edit came to nothing, the conversion to percentages is dropped too and the caller gets
  // its own text back.
  return edited === prepared ? script : edited;
}

/**
 * An edit after which another keyframe may be the first. An entrance waits at its first one, so what its `startAt` repeats
 * of that goes along; a tween that has no keyframes left is no entrance any more.
 */
export function rearrangeFrames(script: string, id: string, edit: Parameters<typeof editFrames>[2]): string {
  // Read before the edit, since afterwards the old first keyframe may be gone and nothing would
  // tell which `startAt` values repeated it.
  const first = tweenIn(script, id)?.keyframes?.keyframes[0]?.properties ?? {};
  const edited = editFrames(script, id, edit);
  if (edited === script) return script;
  return patchTween(edited, id, (patch, { call, animation }) => {
    const startAt = findEntry(call.varsArg, 'startAt')?.value;
    if (startAt?.type !== 'ObjectExpression') return false;
    const frames = animation.keyframes?.keyframes ?? [];
    const values: TweenValues = {};
    const gone: string[] = [];
    for (const [name, node] of entriesOf(startAt)) {
      // A `startAt` value that differs from the old first keyframe was not a repeat of it and
      // stays as written.
      if (!Object.hasOwn(first, name) || !says(edited, node, first[name]!)) continue;
      // The first remaining keyframe that has the property counts. If `x` is 0 at 0% and 40 at
      // 50%, removing the 0% keyframe turns a `startAt` of `x: 0` into `x: 40`. A relative value
      // is no place to start from, so the old entry then stays.
      const value = frames.find(({ properties }) => name in properties)?.properties[name];
      if (value === undefined) gone.push(name);
      else if (!isRelativeValue(value)) values[name] = value;
    }
    // The count includes entries that were passed over, so `startAt` goes as a whole only if
    // nothing else is in it.
    if (gone.length > 0 && gone.length === startAt.properties.length)
      return removeEntries(patch, call.varsArg, (key) => key === 'startAt' || key === 'immediateRender');
    const isSet = setEntries(patch, startAt, values);
    // The removal comes first in the `||`, because a true `isSet` in front would skip it.
    return removeEntries(patch, startAt, (key) => gone.includes(key)) || isSet;
  });
}

/** Writes keyframes that stand in lists as percentages of the whole. */
export function arrayKeyframesToPercentages(script: string, id: string): string {
  return patchTween(script, id, (patch, { call, animation }) => {
    const entry = findEntry(call.varsArg, 'keyframes');
    if (!entry || !animation.keyframes || animation.keyframes.format === 'percentage') return false;
    const { format, easeEach, ease } = animation.keyframes;
    // The whole value is overwritten below, so anything in it that was not read would be lost.
    if (!hasReadAllKeyframes(entry.value, animation.keyframes)) return false;
    const written = keyframesText(
      framesAsPercentages(animation.keyframes),
      format === 'object-array' ? 'none' : easeEach,
    );
    // Puts the ease before the closing brace. The replacement is a function so that a `$` in the
    // ease is not taken for a replacement pattern.
    const withEase = ease === undefined ? written : written.replace(/ }$/, () => `, ease: ${textLiteral(ease)} }`);
    patch.text.overwrite(entry.value.start, entry.value.end, withEase);
    // Percentages carry no seconds, so a duration that the tween's own settings do not give is
    // written out here.
    if (!findEntry(call.varsArg, 'duration') && animation.duration !== undefined) {
      setEntries(patch, call.varsArg, { duration: animation.duration });
    }
    return true;
  });
}
