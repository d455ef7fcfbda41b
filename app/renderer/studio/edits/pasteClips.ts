import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { copyTweensToSelector } from '@vantora/core/gsap/cutTweens.ts';
import { applyGsapMutation } from '@vantora/core/gsap/mutations.ts';
import { parseForWrite } from '@vantora/core/gsap/scriptPatch.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { shareIdStyles } from '@vantora/core/source/shareStyles.ts';
import { editTimelineScript, findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import { writeClipTiming } from '@vantora/core/timing/clipTiming.ts';
import { elementsIn } from '@vantora/parsers/html/document.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { targetOf } from '../clipKey.ts';

/** Clips as they were when they were copied; the page they came from may have changed since, or lost them. */
export interface CopiedClips {
  page: ProjectPath;
  html: string;
  clips: readonly TimelineElement[];
}

export interface PastePlace {
  /** Seconds by which the copies begin later than their originals did. */
  shift: Seconds;
  trackOf: (clip: TimelineElement) => number;
}

/** Puts copies into a page, each under an id of its own, with the looks and tweens that it had. */
export function pasteClips(html: string, copied: CopiedClips, { shift, trackOf }: PastePlace): string {
  const [from, source] = [openSource(copied.html), openSource(html)];
  const root = source.page.querySelector(`[${names.compositionId}]`);
  if (!root?.sourceCodeLocation) throw new Refusal('This page has no place for clips.');
  const taken = new Set<string>();
  const renamed: [string, string][] = [];

  for (const clip of copied.clips) {
    const element = from.find(targetOf(clip) ?? {});
    if (!element) throw new Refusal(`“${clip.label}” is not in its file any more.`);
    const copy = openSource(from.outer(element));
    const top = copy.page.querySelector('body > *, head > *')!;
    // Ids of parts would stand twice in the page; the clip's own is what styles and tweens speak of.
    for (const part of elementsIn(copy.page.documentElement)) {
      if (!part.sourceCodeLocation) continue;
      copy.setAttribute(part, names.editId, null);
      if (part !== top) copy.setAttribute(part, 'id', null);
    }
    const id = freeId(element.id || 'clip', (other) => taken.has(other) || source.page.getElementById(other) !== null);
    taken.add(id);
    copy.setAttribute(top, 'id', id);
    copy.setAttribute(top, names.link, null);
    const start = clip.start - (clip.parentCompositionStart ?? 0) + shift;
    writeClipTiming(copy.writable(top), { start: roundForSource(start), trackIndex: trackOf(clip) });
    source.insertInside(root, `  ${copy.text()}\n    `);
    if (element.id) {
      if (source.page.getElementById(element.id)) shareIdStyles(source, element.id, id);
      renamed.push([element.id, id]);
    }
  }
  return editTimelineScript(assignEditIds(source.text()), (script) =>
    renamed.reduce((text, [old, id]) => copyTweens(text, copied.html, `#${old}`, `#${id}`, shift), script),
  );
}

function copyTweens(script: string, page: string, old: string, selector: string, shift: Seconds): string {
  const copied = old === selector ? script : copyTweensToSelector(script, old, selector, shift);
  if (copied !== script) return copied;
  // The original went with its tweens: they are written anew as they were read.
  const tweens = parseForWrite(findTimelineScript(page)?.text ?? '')?.located ?? [];
  return tweens.reduce((text, { animation }) => {
    const { targetSelector, method, position, duration, ease, properties, fromProperties, keyframes } = animation;
    if (targetSelector !== old || typeof position !== 'number' || keyframes) return text;
    return applyGsapMutation(text, {
      type: 'add',
      targetSelector: selector,
      method,
      position: roundForSource(position + shift),
      properties,
      ...(duration !== undefined && { duration }),
      ...(ease && { ease }),
      ...(fromProperties && { fromProperties }),
    });
  }, script);
}

function freeId(wanted: string, isTaken: (id: string) => boolean): string {
  const name = wanted.replace(/-\d+$/, '');
  let id = wanted;
  for (let number = 2; isTaken(id); number += 1) id = `${name}-${number}`;
  return id;
}
