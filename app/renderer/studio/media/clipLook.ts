import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import { elementsIn } from '@vantora/parsers/html/document.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { readPage } from '../animation/layerTweens.ts';
import { targetOf } from '../clipKey.ts';

const TIMES = new RegExp(` (?:${[names.start, names.duration, names.trackIndex].join('|')})="[^"]*"`, 'g');

/** A number for each look that was ever seen. */
const looks = new Map<string, number>();

/**
 * Names what a clip's own pictures hang on: its markup, the page's styles, and the lines of the script that speak of it or
 * of something in it. An edit elsewhere, or another time, leaves its pictures as they are.
 */
export function lookOfClip(html: string, clip: TimelineElement): number {
  const { source } = readPage(html);
  const element = source.find(targetOf(clip) ?? {});
  const styles = source.page.querySelectorAll('style').map((style) => style.textContent);
  const ids = element ? [element, ...elementsIn(element)].flatMap(({ id }) => (id ? [`#${id}`] : [])) : [];
  const lines = (findTimelineScript(html)?.text ?? '').split('\n');
  const own = lines.filter((line) => ids.some((id) => line.includes(id)));
  const look = [
    element ? source.outer(element).replaceAll(TIMES, '') : '',
    ...styles,
    // The last value of a tween is its time.
    ...own.map((line) => line.replace(/,\s*[\d.]+\s*\);?\s*$/, '')),
  ].join('\n');
  const known = looks.get(look) ?? looks.size;
  looks.set(look, known);
  return known;
}
