import { parseGsapScriptAcorn } from '@vantora/core/gsap/parseScript.ts';
import { DEFAULT_TWEEN_SECONDS, type GsapAnimation, type TweenValues } from '@vantora/core/gsap/types.ts';
import { findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { elementsOf, type Film, type FilmElement } from './film.ts';

/** An animation of a film with what it moves. Times are the film's; not a number where only running it can tell. */
export interface Tween {
  animation: GsapAnimation;
  elements: HtmlElement[];
  start: Seconds;
  duration: Seconds;
  /** Between the starts of its elements. */
  each: Seconds;
  /** It takes them out of view, or brings them into it. */
  hides: boolean;
  reveals: boolean;
}

const known = new WeakMap<Film, Tween[]>();

/** In the order in which they stand in the scripts. Sets before the timeline are among them, at 0. */
export function tweensOf(film: Film): Tween[] {
  const tweens =
    known.get(film) ??
    film.pages.flatMap((page) =>
      parseGsapScriptAcorn(findTimelineScript(page.html)?.text ?? '').animations.map((animation) =>
        readTween(animation, elementsOf(page, animation.targetSelector), page.begins),
      ),
    );
  known.set(film, tweens);
  return tweens;
}

function readTween(animation: GsapAnimation, elements: HtmlElement[], begins: Seconds): Tween {
  const { durationUnresolved, inspectionTiming, method, resolvedStart = NaN } = animation;
  const { delay, stagger } = inspectionTiming ?? { delay: 0, stagger: { each: 0 } };
  const each = stagger && ('each' in stagger ? stagger.each : stagger.amount / Math.max(1, elements.length - 1));
  const start = begins + resolvedStart + (delay ?? NaN);
  const [before, after] = visibilityAround(animation);
  const isSet = method === 'set';
  return {
    animation,
    elements,
    start,
    duration: isSet ? 0 : durationUnresolved ? NaN : (animation.duration ?? DEFAULT_TWEEN_SECONDS),
    each: each ?? NaN,
    hides: after === false,
    // What a set shows at the very beginning was never hidden.
    reveals: after !== false && (isSet ? after === true && start > begins : before === false || after === true),
  };
}

/** Whether its elements are seen before and after it; nothing where it does not decide that. */
function visibilityAround({ fromProperties, keyframes, method, properties }: GsapAnimation) {
  const frames = keyframes?.keyframes ?? [];
  const first = { ...frames[0]?.properties, ...fromProperties };
  const last = { ...frames.at(-1)?.properties, ...properties };
  if (method === 'from') return [isSeen(last), isSeen(last) === false ? true : undefined] as const;
  return [method === 'fromTo' || frames.length ? isSeen(first) : undefined, isSeen(last)] as const;
}

function isSeen(values: TweenValues): boolean | undefined {
  const { alpha, autoAlpha, display, opacity, scale, visibility } = values;
  const strengths = [opacity, autoAlpha, alpha].filter((value) => value !== undefined).map(Number);
  if (display === 'none' || visibility === 'hidden' || Number(scale ?? 1) === 0 || strengths.includes(0)) return false;
  return strengths.length || visibility !== undefined || display !== undefined || scale !== undefined
    ? true
    : undefined;
}

/** One that nobody can place: then nothing is known of any element, since it may move each of them. */
const isUnplaced = ({ animation, each, start }: Tween): boolean =>
  animation.method !== 'set' &&
  (animation.hasUnresolvedSelector === true ||
    animation.hasPartialSelector === true ||
    !Number.isFinite(start) ||
    !Number.isFinite(each));

export const canReadTimeline = (film: Film): boolean => !tweensOf(film).some(isUnplaced);

/** The tweens that reach an element, each with the time at which it does. */
export const tweensReaching = (film: Film, { element }: Pick<FilmElement, 'element'>) =>
  tweensOf(film)
    .filter(({ animation, elements }) => !animation.global && elements.includes(element))
    .map((tween) => ({ ...tween, start: tween.start + tween.elements.indexOf(element) * tween.each }));

/** When an element first moves or appears; nothing for one that never does. */
export function startOf(film: Film, found: FilmElement): Seconds | undefined {
  const tweens = tweensReaching(film, found);
  const decides = tweens.some(({ hides, reveals }) => hides || reveals);
  const first = tweens.filter(({ animation, reveals }) => (decides ? reveals : animation.method !== 'set'));
  return first.length ? Math.min(...first.map(({ start }) => start)) : undefined;
}
