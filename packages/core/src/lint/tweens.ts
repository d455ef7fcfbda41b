/** The tweens of a page's timeline, as the animation rules compare them. */
import { parseGsapScriptAcorn } from '../gsap/parseScript.ts';
import {
  DEFAULT_TWEEN_SECONDS,
  RAW_PREFIX,
  UNRESOLVED_SELECTOR,
  type GsapAnimation,
  type TweenValue,
  type TweenValues,
} from '../gsap/types.ts';
import { keepFor } from './codeBlocks.ts';
import type { LintContext } from './context.ts';

export interface TimelineTweenSummary {
  targetSelector: string;
  targetIdentity?: string;
  /** Seconds from the timeline's start. */
  position: number;
  /** Infinity for one that repeats without end. */
  end: number;
  properties: string[];
  propertyValues: TweenValues;
  fromPropertyValues?: TweenValues;
  overwriteAuto: boolean;
  immediateRender?: boolean;
  method: GsapAnimation['method'];
  /** A `gsap.set` before the timeline. */
  global: boolean;
  /** Written back as one line of script. */
  raw: string;
}

export const tweensOf = keepFor(({ scripts }: LintContext): TimelineTweenSummary[][] =>
  scripts.map(({ content }) => summarizeTweens(content)),
);

function summarizeTweens(script: string): TimelineTweenSummary[] {
  if (!script.includes('gsap.timeline')) return [];
  const { animations, timelineVar } = parseGsapScriptAcorn(script);
  return animations.flatMap((animation) => {
    const position = animation.resolvedStart ?? animation.position;
    return typeof position === 'number' ? [summarize(animation, position, timelineVar)] : [];
  });
}

function summarize(animation: GsapAnimation, position: number, timeline: string): TimelineTweenSummary {
  const { method, properties, fromProperties, extras = {}, inspectionTiming, duration, targetIdentity } = animation;
  const repeat = inspectionTiming?.repeat ?? 0;
  const played = method === 'set' ? 0 : (duration ?? DEFAULT_TWEEN_SECONDS) * (repeat > 0 ? repeat + 1 : 1);
  const immediateRender = { true: true, false: false }[optionText(extras.immediateRender)];
  return {
    targetSelector: animation.targetSelector,
    ...(targetIdentity === undefined ? {} : { targetIdentity }),
    position,
    end: repeat < 0 && method !== 'set' ? Infinity : position + played,
    properties: Object.keys(properties),
    propertyValues: properties,
    ...(fromProperties ? { fromPropertyValues: fromProperties } : {}),
    overwriteAuto: optionText(extras.overwrite) === 'auto',
    ...(immediateRender === undefined ? {} : { immediateRender }),
    method,
    global: animation.global === true,
    raw: lineOf(animation, position, timeline),
  };
}

/** An option as the script has it, without quotes. */
function optionText(value: TweenValue | undefined): string {
  const text = String(value ?? '');
  return (text.startsWith(RAW_PREFIX) ? text.slice(RAW_PREFIX.length) : text).replaceAll(/^["'`]|["'`]$/g, '');
}

function lineOf(
  { method, targetSelector, properties, duration, ease }: GsapAnimation,
  position: number,
  timeline: string,
) {
  const written = (value: TweenValue) =>
    typeof value === 'string' && value.startsWith(RAW_PREFIX) ? value.slice(RAW_PREFIX.length) : JSON.stringify(value);
  const entries = [
    ...Object.entries(properties).map(([name, value]) => `${name}: ${written(value)}`),
    ...(duration === undefined ? [] : [`duration: ${duration}`]),
    ...(ease === undefined ? [] : [`ease: ${JSON.stringify(ease)}`]),
  ];
  return `${timeline}.${method}("${targetSelector}", { ${entries.join(', ')} }, ${position})`;
}

export function isKnownTarget({ targetSelector }: TimelineTweenSummary): boolean {
  return targetSelector !== UNRESOLVED_SELECTOR;
}
