import { keyOf } from './evaluate.ts';
import { findTween, makeToCall, parseForWrite, patchTween } from './scriptPatch.ts';
import { FOLLOWS, TWEEN_CALLBACK_KEYS, type TweenValues } from './types.ts';
import { hasFollowers, removeTweenFromScript } from './writeTweens.ts';
import { recordText } from './writtenForms.ts';

/** Holds the element where its keyframes lead: the last one, or for what comes from somewhere the first. */
export function freezeAtEndKeyframe(script: string, id: string): string {
  const frozen = writeAsStill(script, id);
  const parse = frozen === script ? null : parseForWrite(frozen);
  const still = parse && findTween(parse, id);
  if (!still || still.animation.propertyGroup !== 'position') return frozen;
  // Other motions would take it away from there. One that later tweens count their time from has to stay.
  const others = parse.located.filter(
    (tween) =>
      tween !== still &&
      tween.animation.targetSelector === still.animation.targetSelector &&
      tween.animation.propertyGroup === 'position' &&
      !hasFollowers(parse.located, tween),
  );
  return others.reduceRight((text, other) => removeTweenFromScript(text, other.id), frozen);
}

function writeAsStill(script: string, id: string): string {
  return patchTween(script, id, (patch, { call, animation }) => {
    const frames = animation.keyframes?.keyframes.map((frame) => frame.properties) ?? [];
    if (frames.length === 0 || call.varsArg.type !== 'ObjectExpression') return false;
    const reached = call.method === 'from' ? frames.toReversed() : frames;
    const { [FOLLOWS]: _, ...properties } = Object.assign({}, animation.properties, ...reached) as TweenValues;
    makeToCall(patch, call);
    // What else the tween sets off in the film still happens.
    const calls = call.varsArg.properties
      .filter((entry) => entry.type === 'Property' && TWEEN_CALLBACK_KEYS.has(keyOf(entry) ?? ''))
      .map(({ start, end }) => `, ${patch.script.slice(start, end)}`);
    const written = recordText({ ...properties, duration: 0, immediateRender: true });
    patch.text.overwrite(
      call.varsArg.start,
      call.varsArg.end,
      written.replace(/ }$/, () => `${calls.join('')} }`),
    );
    return true;
  });
}
