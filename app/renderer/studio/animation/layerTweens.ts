import { parseGsapScriptAcorn } from '@vantora/core/gsap/parseScript.ts';
import { FOLLOWS, isTweenSetting, type GsapAnimation, type TweenValue } from '@vantora/core/gsap/types.ts';
import { openSource, type OpenSource } from '@vantora/core/source/openSource.ts';
import { findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';

/** A tween of the script that reaches an element. */
export interface LayerTween extends GsapAnimation {
  /** It moves other elements as well. */
  isShared: boolean;
}

/** What the script of a page's text does to one of its elements. */
export function readLayerTweens(html: string, of: PatchTarget): LayerTween[] {
  const { source, animations, targetsOf } = readPage(html);
  const element = source.find(of);
  return animations.flatMap((tween): LayerTween[] => {
    if (!element || tween.hasPartialSelector || tween.hasUnresolvedSelector) return [];
    const targets = targetsOf(tween.targetSelector);
    return targets.includes(element) ? [{ ...tween, isShared: targets.length > 1 }] : [];
  });
}

interface ReadPage {
  html: string;
  /** To look things up in, not to change. */
  source: OpenSource;
  animations: GsapAnimation[];
  targetsOf: (selector: string) => HtmlElement[];
}

/** A hand asks several times about the same text, and a lane for each of its clips. */
let last: ReadPage | undefined;

export function readPage(html: string): ReadPage {
  if (last?.html === html) return last;
  const source = openSource(html);
  const script = findTimelineScript(html);
  const found = new Map<string, HtmlElement[]>();
  const targetsOf = (selector: string) => {
    const known = found.get(selector) ?? search(source, selector);
    found.set(selector, known);
    return known;
  };
  last = { html, source, animations: script ? parseGsapScriptAcorn(script.text).animations : [], targetsOf };
  return last;
}

function search({ page }: OpenSource, selector: string): HtmlElement[] {
  try {
    return page.querySelectorAll(selector);
  } catch {
    return [];
  }
}

/** Every value that a tween says, with its name. */
export function valuesWrittenIn({ properties, fromProperties = {}, keyframes }: GsapAnimation): [string, TweenValue][] {
  const frames = keyframes?.keyframes.map((frame) => frame.properties) ?? [];
  return [properties, fromProperties, ...frames].flatMap((values) => Object.entries(values));
}

export const valuesNamedBy = (tween: GsapAnimation): Set<string> =>
  new Set(valuesWrittenIn(tween).flatMap(([name]) => (name === FOLLOWS || isTweenSetting(name) ? [] : [name])));
