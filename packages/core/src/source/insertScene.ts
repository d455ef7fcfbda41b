/*
 * Mounts a scene file in a page as an empty div that points to it, and refuses mounts that would
 * run in a circle. The circle check reads files and stands apart: insertScene does not call it, so
 * that falls to the caller. The mount takes length and size from the scene's facts, finds a lane
 * that is free for that length and an id that is free in the page, and writes the tag into the
 * page's first composition.
 */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { compositionFactsOf } from '../facts/compositionFacts.ts';
import { readClipTiming } from '../timing/clipTiming.ts';
import { compositionAround } from '../timing/startTimeResolver.ts';
import { idOfFile } from './idOfFile.ts';
import { openSource } from './openSource.ts';

/** Refuses a scene that would end up inside itself. Paths are the project's own. */
export async function checkInsertionCycle(
  target: string,
  source: string,
  readText: (path: string) => Promise<string | null>,
): Promise<void> {
  const done = new Set<string>();
  const walk = async (path: string, above: readonly string[]): Promise<void> => {
    if (path === target) throw new Refusal('Composition insertion would create a cycle');
    // The chain above counts, not all files seen: two scenes that both mount a third make no
    // circle.
    if (above.includes(path)) throw new Refusal('Composition dependency cycle detected');
    if (done.has(path)) return;
    const text = await readText(path);
    // A file without text, or one that is no composition, ends its branch without a refusal.
    const scenes = text === null ? [] : (compositionFactsOf(text)?.scenes ?? []);
    for (const scene of scenes) await walk(scene, [...above, path]);
    done.add(path);
  };
  await walk(source, []);
}

/** The wanted lane where it is free at that time, else the nearest free one below, above, or a new one. */
export function chooseInsertTrack(root: HtmlElement, wanted: number, span: { start: number; end: number }): number {
  const clips = root
    .querySelectorAll(`[${ATTRIBUTE.start}][${ATTRIBUTE.duration}]`)
    .filter((element) => compositionAround(element) === root)
    .map((element) => readClipTiming(element));
  const used = [...new Set(clips.map(({ trackIndex }) => trackIndex))].toSorted((a, b) => a - b);
  const isFree = (track: number) =>
    !clips.some(({ trackIndex, start, end }) => {
      // Spans that only touch do not clash: a clip from 2 to 4 leaves 0 to 2 free. One without a
      // known end holds its lane from its start onwards.
      return trackIndex === track && (start ?? 0) < span.end && (end ?? Infinity) > span.start;
    });
  // Only lanes in use are looked at, in rising order, so these are the nearest. With 1 and 3 taken
  // and 1 wanted, the result is 4 and not the empty 2.
  const below = used.findLast((track) => track < wanted && isFree(track));
  const above = used.find((track) => track > wanted && isFree(track));
  return isFree(wanted) ? wanted : (below ?? above ?? Math.max(wanted, ...used) + 1);
}

/** Mounts a scene in a page; null for a page that is no composition, or a scene that has none. */
export function insertScene(
  html: string,
  scene: { path: string; html: string; start: number; track: number },
): { html: string; hostId: string } | null {
  const source = openSource(html);
  const root = source.page.querySelector(`[${ATTRIBUTE.compositionId}]`);
  const facts = compositionFactsOf(scene.html);
  if (!root?.sourceCodeLocation || !facts) return null;

  // Five seconds where the scene tells no length. The same number reserves the lane and is written
  // on the host, so the two agree.
  const duration = facts.duration ?? 5;
  const track = chooseInsertTrack(root, scene.track, { start: scene.start, end: scene.start + duration });
  const name = idOfFile(scene.path);
  let hostId = name;
  // Tries card, then card-2, card-3 and so on until the page has no such id.
  for (let number = 2; source.page.getElementById(hostId); number += 1) hostId = `${name}-${number}`;

  const attributes = {
    id: hostId,
    [ATTRIBUTE.compositionId]: facts.compositionId,
    // Its other signs may stand as they are.
    [ATTRIBUTE.compositionSrc]: scene.path.replaceAll(/[%#?]/g, encodeURIComponent),
    [ATTRIBUTE.start]: String(scene.start),
    [ATTRIBUTE.duration]: String(duration),
    [ATTRIBUTE.trackIndex]: String(track),
    [ATTRIBUTE.width]: String(facts.width),
    [ATTRIBUTE.height]: String(facts.height),
    style: 'position: absolute; inset: 0',
  };
  const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${escapeAttribute(value, '"')}"`);
  source.insertInside(root, `  <div${written.join('')}></div>\n`);
  return { html: source.text(), hostId };
}
