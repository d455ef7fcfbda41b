/** Changes of one tween's keyframes. Every writer gives the script back as it was where it cannot apply. */
import type { AnyNode, ObjectExpression } from 'acorn';
import { editFrames, rearrangeFrames, tweenIn, type Frame } from './editFrames.ts';
import { keyOf } from './evaluate.ts';
import { percentageOfKey } from './keyframes.ts';
import { entriesOf } from './readTween.ts';
import {
  findEntry,
  findTween,
  makeToCall,
  parseForWrite,
  patchTween,
  removeEntries,
  says,
  setEntries,
  setPosition,
  setTarget,
  type ScriptPatch,
} from './scriptPatch.ts';
import { gsapTweenProps, hasOnlyFixedValues } from './tweenValues.ts';
import {
  DEFAULT_TWEEN_EASE,
  FOLLOWS,
  KEYFRAME_TOLERANCE,
  type GsapAnimation,
  type GsapKeyframe,
  type TweenValue,
  type TweenValues,
} from './types.ts';
import { insertTweenStatement, removeTweenFromScript, updateTweenInScript } from './writeTweens.ts';
import { keyframesText, keyText, percentageKey, recordText, textLiteral, valueText } from './writtenForms.ts';

/**
 * Sets values at a place of the tween: in the keyframe that is there, or in a new one. What the tween has not moved so far
 * is given its value of `backfill` in all other keyframes.
 */
export function setKeyframe(
  script: string,
  id: string,
  percentage: number,
  values: TweenValues,
  ease?: string,
  backfill: TweenValues = {},
): string {
  const given = ease === undefined ? values : { ...values, ease };
  const written = editFrames(script, id, (patch, { frames, vars }) => {
    const existing = frameAt(frames, percentage);
    // Where it is before it begins is where it begins.
    const before = existing?.percentage === 0 ? findEntry(vars, 'startAt') : undefined;
    if (before) setEntries(patch, before.value, values);
    if (existing) return writeFrame(patch, existing, given);

    const next = frames.find((frame) => frame.percentage > percentage);
    const added = `${percentageKey(percentage)}: ${recordText(given)}`;
    if (next) patch.text.appendRight(next.entry.start, `${added}, `);
    else if (frames.length > 0) patch.text.appendLeft(frames.at(-1)!.entry.end, `, ${added}`);
    else return false;

    const ends = percentage > 0 && percentage < 100 ? [frames.at(0), frames.at(-1)] : [];
    for (const [index, end] of ends.entries()) {
      const isNeighbour = index === 0 ? next === frames[1] : next === end;
      if (end?.percentage !== index * 100 || !isNeighbour || !findEntry(end.entry.value, FOLLOWS)) continue;
      // Unlike `overwrite`, it keeps the new keyframe that may hang on this one's end.
      patch.text.update(end.entry.value.start, end.entry.value.end, recordText({ ...values, [FOLLOWS]: 1 }));
    }
    return true;
  });
  const before = tweenIn(script, id)?.keyframes?.keyframes ?? [];
  const isNew = (name: string) => name in values && !before.some(({ properties }) => name in properties);
  const usual = Object.entries(backfill).filter(([name]) => isNew(name));
  if (usual.length === 0 || written === script) return written;
  return editFrames(written, id, (patch, { frames }) =>
    frames
      .map(({ entry }) =>
        setEntries(patch, entry.value, Object.fromEntries(usual.filter(([name]) => !findEntry(entry.value, name)))),
      )
      .includes(true),
  );
}

/** Changes a keyframe that is there. The ends of a plain tween are its values. */
export function updateKeyframe(
  script: string,
  id: string,
  percentage: number,
  values: TweenValues,
  ease?: string,
): string {
  const tween = tweenIn(script, id);
  if (!tween || tween.hasUnresolvedKeyframes) return script;
  const isAt = (place: number) => Math.abs(place - percentage) < KEYFRAME_TOLERANCE;
  if (tween.keyframes) {
    const places = tween.keyframes.keyframes.map((frame) => frame.percentage);
    const [nearest] = places.toSorted((a, b) => Math.abs(a - percentage) - Math.abs(b - percentage));
    const isMeant = nearest !== undefined && (isAt(nearest) || tween.keyframes.format === 'object-array');
    return isMeant ? setKeyframe(script, id, nearest, values, ease) : script;
  }
  if (tween.method === 'fromTo' && isAt(0)) return updateTweenInScript(script, id, { fromProperties: values });
  // A plain tween has one way, and one ease for it.
  const isEaseAlone = isAt(100) && Object.keys(values).length === 0;
  const isWritten = tween.method === 'set' || isAt(tween.method === 'from' ? 0 : 100) || isEaseAlone;
  if (isWritten) return updateTweenInScript(script, id, { properties: values, ease });
  if (!isAt(0) && !isAt(100)) return script;
  return setKeyframe(convertTweenToKeyframes(script, id), id, percentage, values, ease);
}

/** When a single keyframe is left, the tween becomes a plain one that goes to its values. */
export function removeKeyframe(script: string, id: string, percentage: number): string {
  return rearrangeFrames(script, id, (patch, { record, frames, vars }) => {
    const gone = frameAt(frames, percentage);
    if (!gone) return false;
    if (frames.length > 2) return removeEntries(patch, record, (key) => percentageOfKey(key) === gone.percentage);

    const last = frames.find((frame) => frame !== gone);
    const values = entriesOf(last?.entry.value ?? record).filter(([key]) => key !== FOLLOWS);
    // What eased the way between both eases the one that is left.
    const [each, ease] = [findEntry(record, 'easeEach'), findEntry(vars, 'ease')];
    const isEased = values.some(([key]) => key === 'ease') || (ease && !says(patch.script, ease.value, 'none'));
    if (last && each && !isEased) values.push(['ease', each.value]);
    removeEntries(patch, vars, (key) => last !== undefined && values.some(([name]) => name === key));
    const written = last
      ? values.map(([key, node]) => `${keyText(key)}: ${patch.script.slice(node.start, node.end)}`)
      : [];
    const keyframes = findEntry(vars, 'keyframes')!;
    if (written.length === 0) return removeEntries(patch, vars, (key) => key === 'keyframes');
    patch.text.overwrite(keyframes.start, keyframes.end, written.join(', '));
    return true;
  });
}

export function moveKeyframe(script: string, id: string, from: number, to: number): string {
  return rearrangeFrames(script, id, (patch, { record, frames }) => {
    const moved = frameAt(frames, from);
    const occupied = frames.some((frame) => frame !== moved && Math.abs(frame.percentage - to) < KEYFRAME_TOLERANCE);
    if (!moved || occupied || Math.abs(from - to) < 0.001) return false;
    const source = ({ start, end }: AnyNode) => patch.script.slice(start, end);
    const places = frames
      .map((frame) => ({ ...frame, percentage: frame === moved ? to : frame.percentage }))
      .toSorted((a, b) => a.percentage - b.percentage);
    const others = record.properties.filter((property) => !frames.some(({ entry }) => entry === property));
    const entries = places.map(({ percentage, entry }) => `${percentageKey(percentage)}: ${source(entry.value)}`);
    patch.text.overwrite(record.start, record.end, `{ ${[...entries, ...others.map(source)].join(', ')} }`);
    return true;
  });
}

/** Gives keyframes new places after a tween was moved or stretched around them. */
export function remapKeyframes(
  script: string,
  id: string,
  position: number,
  duration: number,
  places: readonly { from: number; to: number }[],
): string {
  return rearrangeFrames(script, id, (patch, { frames, vars, tween }) => {
    const left = new Set(frames);
    for (const { from, to } of places) {
      const frame = frameAt([...left], from);
      if (!frame) continue;
      left.delete(frame);
      patch.text.overwrite(frame.entry.key.start, frame.entry.key.end, percentageKey(to));
    }
    const moved = setPosition(patch, tween.call, position);
    return setEntries(patch, vars, { duration }) || moved || places.length > 0;
  });
}

/** Turns a plain tween into one with a keyframe at each end. `base` holds the element's values without it. */
export function convertTweenToKeyframes(script: string, id: string, base: TweenValues = {}, setSeconds = 1): string {
  const converted = writeAsKeyframes(script, id, base, setSeconds);
  return tweenIn(script, id)?.global ? moveBehindTweens(converted, id) : converted;
}

/** A set that stood before the timeline's creation cannot stay there once it is a call on the timeline. */
function moveBehindTweens(script: string, id: string): string {
  const parse = parseForWrite(script);
  const node = (parse && findTween(parse, id))?.call.node;
  if (!node || node.start > (parse?.timelineDeclaration?.start ?? -1)) return script;
  const statement = `${script.slice(node.start, node.end)};`;
  return insertTweenStatement(removeTweenFromScript(script, id), () => statement).script;
}

/** The library sets these for the whole of a tween. */
const ORIGINS = ['transformOrigin', 'svgOrigin'];

function writeAsKeyframes(script: string, id: string, base: TweenValues, setSeconds: number): string {
  return patchTween(script, id, (patch, { call, animation }) => {
    const { node, varsArg } = call;
    const isSet = call.method === 'set';
    if (animation.keyframes || animation.hasUnresolvedKeyframes || varsArg.type !== 'ObjectExpression') return false;
    if (node.callee.type !== 'MemberExpression') return false;

    // What is left beside the keyframes would run the other way, or lose its beginning.
    if (call.method.startsWith('from') && !hasOnlyFixedValues({ call, animation })) return false;

    const { from, to } = gsapTweenProps(animation, base);
    const unknown = unknownValues(animation, base);
    // A "to" begins at what is there; where a "from" leads to has to be written.
    if (unknown.length > 0 && call.method === 'from') return false;
    if (call.method === 'to') for (const name of unknown) delete from[name];
    for (const name of ORIGINS) if (name in animation.properties) from[name] = to[name] = animation.properties[name]!;
    const ends: GsapKeyframe[] = [
      { percentage: 0, properties: from },
      { percentage: 100, properties: to },
    ];
    const setOnly = isSet ? ['immediateRender', 'data', 'duration'] : [];
    const kept = settingsOf(patch, varsArg, [...Object.keys(animation.properties), 'ease', ...setOnly]);
    // Between keyframes the library would ease otherwise than in a plain tween.
    const ease = isSet ? undefined : (animation.ease ?? DEFAULT_TWEEN_EASE);
    // What comes from somewhere is there before it begins.
    const isThereBefore = !isSet && call.method !== 'to' && !findEntry(varsArg, 'immediateRender');
    const entries = [
      `keyframes: ${keyframesText(ends, ease)}`,
      ...kept,
      ...(isThereBefore ? [`startAt: ${recordText(from)}`, 'immediateRender: true'] : []),
      ...(isSet ? [`duration: ${Math.max(0.001, setSeconds)}`] : []),
      ...(ease === undefined ? [] : ['ease: "none"']),
    ];
    patch.text.overwrite(varsArg.start, varsArg.end, `{ ${entries.join(', ')} }`);
    makeToCall(patch, call);
    if (call.global) {
      patch.text.overwrite(node.callee.object.start, node.callee.object.end, patch.parse.timelineVar);
      if (node.arguments.length < 3) patch.text.appendLeft(varsArg.end, ', 0');
    }
    return true;
  });
}

/** What a plain tween changes that has no usual value, such as a colour, and that `base` does not tell. */
export function unknownValues({ properties }: Pick<GsapAnimation, 'properties'>, base: TweenValues): string[] {
  const isMeasure = (value: TweenValue) =>
    typeof value === 'number' || /^[+-]?=?[\d.]+(?:px|%|r?em|v[wh]|deg)?$/.test(value);
  return Object.entries(properties).flatMap(([name, value]) =>
    isMeasure(value) || Object.hasOwn(base, name) || ORIGINS.includes(name) ? [] : [name],
  );
}

export function replaceKeyframes(
  script: string,
  id: string,
  keyframes: readonly GsapKeyframe[],
  easeEach?: string,
  selector?: string,
): string {
  if (keyframes.length === 0) return script;
  return patchTween(script, id, (patch, { call }) => {
    const { varsArg } = call;
    if (varsArg.type !== 'ObjectExpression') return false;
    const written = keyframesText(sorted(keyframes), easeEach);
    const entry = findEntry(varsArg, 'keyframes');
    const first = varsArg.properties[0];
    if (entry) patch.text.overwrite(entry.value.start, entry.value.end, written);
    else if (first) patch.text.appendRight(first.start, `keyframes: ${written}, `);
    else patch.text.overwrite(varsArg.start, varsArg.end, `{ keyframes: ${written} }`);
    if (selector !== undefined) setTarget(patch, call, selector);
    removeEntries(patch, varsArg, (key) => key === 'easeEach');
    return true;
  });
}

interface KeyframedTween {
  targetSelector: string;
  position: number | string;
  duration: number;
  keyframes: readonly GsapKeyframe[];
  ease?: string;
  easeEach?: string;
}

/**
 * Puts another motion in a tween's place. Its settings stay, and so does a relative place that still means the same
 * time.
 */
export function replaceWithKeyframes(script: string, id: string, spec: KeyframedTween): string {
  const { targetSelector, position, duration, keyframes, ease, easeEach } = spec;
  return patchTween(script, id, (patch, { call, animation }) => {
    if (call.method === 'set' || call.varsArg.type !== 'ObjectExpression') return false;
    const start = animation.resolvedStart ?? animation.position;
    const moves = position !== animation.position && !(Math.abs(Number(start) - Number(position)) <= 0.0005);
    const motion = [...Object.keys(animation.properties), 'keyframes', 'motionPath', 'ease', 'easeEach', 'duration'];
    // An entrance is there before it begins, now with the values of its new first keyframe.
    const first = keyframes.find(({ percentage }) => percentage === 0);
    const isEntrance = call.method !== 'to' || findEntry(call.varsArg, 'startAt') !== undefined;
    const waits = isEntrance && first ? [`startAt: ${recordText(first.properties)}`] : [];
    const entries = [
      `keyframes: ${keyframesText(sorted(keyframes), easeEach)}`,
      ...settingsOf(patch, call.varsArg, [...motion, ...(moves ? ['delay'] : []), ...(first ? ['startAt'] : [])]),
      ...waits,
      ...(first && call.method !== 'to' && !findEntry(call.varsArg, 'immediateRender')
        ? ['immediateRender: true']
        : []),
      `duration: ${valueText(duration)}`,
      ...(ease === undefined ? [] : [`ease: ${textLiteral(ease)}`]),
    ];
    patch.text.overwrite(call.varsArg.start, call.varsArg.end, `{ ${entries.join(', ')} }`);
    if (call.selector !== targetSelector) setTarget(patch, call, targetSelector);
    makeToCall(patch, call);
    if (moves || (animation.implicitPosition && start !== position)) setPosition(patch, call, position);
    return true;
  });
}

export function insertKeyframedTween(script: string, tween: KeyframedTween): { script: string; id: string } {
  const { targetSelector, position, duration, keyframes, ease, easeEach } = tween;
  const options = `duration: ${valueText(duration)}${ease === undefined ? '' : `, ease: ${textLiteral(ease)}`}`;
  const vars = `{ keyframes: ${keyframesText(sorted(keyframes), easeEach)}, ${options} }`;
  return insertTweenStatement(
    script,
    (timeline) => `${timeline}.to(${textLiteral(targetSelector)}, ${vars}, ${valueText(position)});`,
  );
}

/** The ease between all keyframes, and whether single ones keep an ease of their own. */
export function updateKeyframeEases(
  script: string,
  id: string,
  { easeEach, resetKeyframeEases }: { easeEach?: string; resetKeyframeEases?: boolean },
): string {
  if (easeEach === undefined && !resetKeyframeEases) return script;
  return editFrames(script, id, (patch, { record, frames }) => {
    const reset = resetKeyframeEases
      ? frames.map(({ entry }) => removeEntries(patch, entry.value, (key) => key === 'ease'))
      : [];
    return (easeEach !== undefined && setEntries(patch, record, { easeEach })) || reset.includes(true);
  });
}

function frameAt(frames: readonly Frame[], percentage: number): Frame | undefined {
  const [nearest] = frames.toSorted(
    (a, b) => Math.abs(a.percentage - percentage) - Math.abs(b.percentage - percentage),
  );
  return nearest && Math.abs(nearest.percentage - percentage) < KEYFRAME_TOLERANCE ? nearest : undefined;
}

function writeFrame(patch: ScriptPatch, { entry }: Frame, values: TweenValues): boolean {
  if (entry.value.type !== 'ObjectExpression') return false;
  // Whoever sets an end has taken it out of its neighbour's hands.
  const followed = removeEntries(patch, entry.value, (key) => key === FOLLOWS);
  if (followed && entry.value.properties.length === 1) {
    patch.text.overwrite(entry.value.start, entry.value.end, recordText(values));
    return true;
  }
  return setEntries(patch, entry.value, values) || followed;
}

/** What stays when a tween's values have moved into keyframes, as it is written. */
function settingsOf({ script }: ScriptPatch, vars: ObjectExpression, gone: readonly string[]): string[] {
  return vars.properties
    .filter((property) => property.type !== 'Property' || !gone.includes(keyOf(property) ?? ''))
    .map((property) => script.slice(property.start, property.end));
}

const sorted = (keyframes: readonly GsapKeyframe[]) => keyframes.toSorted((a, b) => a.percentage - b.percentage);
