import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
/** What can be told of a page without running it. */
import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseComposition } from '../contract/parseComposition.ts';
import { parseNumeric } from '../contract/startExpression.ts';
import { mergeVariables, readVariables, type CompositionVariable } from '../contract/variables.ts';
import { parseGsapScriptAcorn } from '../gsap/parseScript.ts';
import { elementsFoundBy } from '../gsap/targetMatcher.ts';
import { DEFAULT_TWEEN_SECONDS, type GsapAnimation } from '../gsap/types.ts';
import { scenePathOf } from '../references/projectPaths.ts';
import { openSource } from '../source/openSource.ts';
import { findTimelineScript, inlineScripts } from '../source/timelineScript.ts';
import { staticCompositionDuration } from '../timing/compositionDuration.ts';
import { positive } from '../timing/timingWindow.ts';

export interface CompositionFacts {
  compositionId: string;
  width: number;
  height: number;
  /** Seconds; null where only running the page can tell. */
  duration: number | null;
  /** Project paths of the scenes that it mounts. */
  scenes: string[];
  variables: CompositionVariable[];
  hasVideo: boolean;
  hasSound: boolean;
}

/** Null for a page that is no composition. */
export function compositionFactsOf(html: string): CompositionFacts | null {
  const page = parseComposition(html);
  const root = page.querySelector(`[${ATTRIBUTE.compositionId}]`);
  const isDeclared = positive(parseNumeric(root?.getAttribute(ATTRIBUTE.duration))) !== null;
  const timeline = root && !isDeclared ? timelineSeconds(html, page) : 0;
  const facts = staticCompositionDuration(page, timeline);
  if (!root || !facts) return null;
  return {
    compositionId: facts.compositionId,
    width: facts.width ?? 1920,
    height: facts.height ?? 1080,
    duration: timeline === null ? null : positive(facts.durationSeconds),
    scenes: scenesOf(page),
    variables: mergeVariables(readVariables(page.documentElement), readVariables(root)),
    hasVideo: page.querySelector('video') !== null,
    hasSound: page.querySelector('audio, video:not([muted])') !== null,
  };
}

/**
 * The length of a film with the scenes that it mounts: a mount without a length of its own lasts as long as its scene.
 * Null where only playing it can tell.
 */
export async function filmDuration(
  html: string,
  readText: (path: string) => Promise<string | null>,
  chain: readonly string[] = [],
): Promise<number | null> {
  const facts = compositionFactsOf(html);
  const source = openSource(html);
  const hosts = source.page.querySelectorAll(`[${ATTRIBUTE.compositionSrc}]:not([${ATTRIBUTE.duration}])`);
  if (!facts || hosts.length === 0) return facts?.duration ?? null;
  for (const host of hosts) {
    const path = scenePathOf(host.getAttribute(ATTRIBUTE.compositionSrc)!, FILM_PAGE);
    const scene = path === null || chain.includes(path) ? null : await readText(path);
    const seconds = scene === null || path === null ? null : await filmDuration(scene, readText, [...chain, path]);
    if (seconds !== null) source.setAttribute(host, ATTRIBUTE.duration, String(seconds));
  }
  return compositionFactsOf(source.text())?.duration ?? null;
}

/** The end of the last tween: 0 where there is none, null where only running the script can tell. */
export function timelineSeconds(html: string, page: HtmlDocument): number | null {
  const script = findTimelineScript(html);
  const elementsOf = elementsFoundBy(page);
  const tweens = script ? parseGsapScriptAcorn(script.text).animations : [];
  const ends = tweens.map((tween) => {
    const end = endOfTween(tween);
    const spread = staggerSeconds(tween, () => elementsOf(tween.targetSelector).length);
    return end === null || spread === null ? null : end + spread;
  });
  return ends.reduce<number | null>((last, end) => (last === null || end === null ? null : Math.max(last, end)), 0);
}

/** How much later the last of its elements begins than the first. Null where a script makes them, or tells it. */
function staggerSeconds({ inspectionTiming }: GsapAnimation, countTargets: () => number): number | null {
  const stagger = inspectionTiming ? inspectionTiming.stagger : { each: 0 };
  if (stagger === null) return null;
  if ('amount' in stagger) return Math.abs(stagger.amount);
  if (stagger.each === 0) return 0;
  const count = countTargets();
  return count === 0 ? null : Math.abs(stagger.each) * (count - 1);
}

function endOfTween({ resolvedStart, duration, durationUnresolved, method, inspectionTiming }: GsapAnimation) {
  const { repeat = 0, repeatDelay = 0, delay = 0 } = inspectionTiming ?? {};
  if (resolvedStart === undefined || durationUnresolved || repeat === null || repeat < 0) return null;
  const once = method === 'set' ? 0 : (duration ?? DEFAULT_TWEEN_SECONDS);
  return resolvedStart + (delay ?? 0) + once + repeat * (once + (repeatDelay ?? 0));
}

/**
 * The length of a page that needs no running: null where a script or a mounted scene may change it, unless the page
 * declares it.
 */
export function measurePageLength(html: string): number | null {
  const page = parseComposition(html);
  const root = page.querySelector(`[${ATTRIBUTE.compositionId}]`);
  if (!root) return null;
  const declared = positive(parseNumeric(root.getAttribute(ATTRIBUTE.duration)));
  if (declared !== null) return declared;
  const moving = [ATTRIBUTE.compositionSrc, ATTRIBUTE.compositionFile, ATTRIBUTE.lottieSource].map(
    (name) => `[${name}]`,
  );
  if (page.querySelector(['script', ...moving].join()) || root.querySelector(`[${ATTRIBUTE.compositionId}]`))
    return null;
  const isTimed = (media: HtmlElement) => positive(parseNumeric(media.getAttribute(ATTRIBUTE.duration))) !== null;
  if (!root.querySelectorAll('video, audio').every(isTimed)) return null;
  return positive(staticCompositionDuration(page)?.durationSeconds);
}

function scenesOf(page: HtmlDocument): string[] {
  const hosts = page.querySelectorAll(`[${ATTRIBUTE.compositionSrc}]`);
  const paths = hosts.map((host) => scenePathOf(host.getAttribute(ATTRIBUTE.compositionSrc)!, FILM_PAGE));
  return [...new Set(paths.filter((path) => path !== null))];
}

/** The timeline of each script of a page, with the second at which its last tween ends that can be told. */
export function timelinesOf(html: string): { name: string; end: number }[] {
  return inlineScripts(html)
    .filter(({ text }) => text.includes('gsap.timeline'))
    .map(({ text }) => {
      const { timelineVar, animations } = parseGsapScriptAcorn(text);
      return { name: timelineVar, end: animations.reduce((end, tween) => Math.max(end, endOfTween(tween) ?? 0), 0) };
    });
}
