/** The tweens of a page's timelines, as the animation rules compare them. */
import { methodStart } from '../gsap/locateTweens.ts';
import { parseGsapScriptAcornForWrite } from '../gsap/parseScript.ts';
import {
  DEFAULT_TWEEN_SECONDS,
  RAW_PREFIX,
  type GsapAnimation,
  type LocatedTween,
  type TweenValues,
} from '../gsap/types.ts';
import { keepFor, type ScriptBlock } from './codeBlocks.ts';
import type { LintContext } from './context.ts';

export interface TimelineTweenSummary {
  targetSelector: string;
  /** The selector stands in the call itself. One that was found out may mean only some of the elements that it matches. */
  isExactTarget: boolean;
  /** When it begins to move, in seconds from the timeline's start. */
  position: number;
  /** Infinity for one that repeats without end. */
  end: number;
  propertyValues: TweenValues;
  overwriteAuto: boolean;
  method: GsapAnimation['method'];
  script: ScriptBlock;
  /** The call in its script. */
  start: number;
  raw: string;
}

export const tweensOf = keepFor(({ scripts }: LintContext): TimelineTweenSummary[] =>
  scripts.flatMap((script) => {
    const read = script.content.includes('gsap.timeline') ? parseGsapScriptAcornForWrite(script.content) : null;
    return (read?.located ?? []).flatMap((tween) => summarize(tween, script));
  }),
);

function summarize({ call, animation }: LocatedTween, script: ScriptBlock): TimelineTweenSummary[] {
  const { method, targetSelector, properties, extras = {}, inspectionTiming, duration, resolvedStart } = animation;
  if (resolvedStart === undefined) return [];
  const { repeat, repeatDelay, delay } = inspectionTiming ?? {};
  const again = method === 'set' ? 0 : (repeat ?? 0);
  const once = method === 'set' ? 0 : (duration ?? DEFAULT_TWEEN_SECONDS);
  const position = resolvedStart + (delay ?? 0);
  const start = methodStart(call);
  return [
    {
      targetSelector,
      isExactTarget: call.node.arguments[0]?.type === 'Literal',
      position,
      end: again < 0 ? Infinity : position + once + again * (once + (repeatDelay ?? 0)),
      propertyValues: properties,
      overwriteAuto: extras.overwrite === `${RAW_PREFIX}"auto"` || extras.overwrite === `${RAW_PREFIX}'auto'`,
      method,
      script,
      start,
      raw: script.content.slice(start, call.node.end),
    },
  ];
}
