import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { copyTweensToSelector } from '@vantora/core/gsap/cutTweens.ts';
import { applyGsapMutation } from '@vantora/core/gsap/mutations.ts';
import { parseForWrite } from '@vantora/core/gsap/scriptPatch.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import { lengthenFilm } from '@vantora/core/source/filmSize.ts';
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
import { notInItsFile } from './clipSteps.ts';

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
  const links = new Map<string, string>();
  const rename = (old: string) => {
    const id = freeId(old, (other) => taken.has(other) || source.page.getElementById(other) !== null);
    taken.add(id);
    return id;
  };

  for (const clip of copied.clips) {
    const element = from.find(targetOf(clip) ?? {});
    if (!element) throw notInItsFile(clip);
    const copy = openSource(from.outer(element));
    const top = copy.page.querySelector('body > *, head > *')!;
    const ids = new Map<string, string>();
    for (const part of elementsIn(copy.page.documentElement)) {
      if (!part.sourceCodeLocation) continue;
      copy.setAttribute(part, names.editId, null);
      if (part.id === '' && part !== top) continue;
      const [old, id] = [part.id, rename(part.id || 'clip')];
      copy.setAttribute(part, 'id', id);
      if (old !== '') ids.set(old, id);
    }
    // Copies go together as their originals did, and not with those.
    for (const name of [names.link, names.syncOrigin]) {
      const old = top.getAttribute(name);
      if (old !== null && !links.has(old)) links.set(old, `link-${top.id}`);
      if (old !== null) copy.setAttribute(top, name, links.get(old)!);
    }
    const start = roundForSource(clip.start - (clip.parentCompositionStart ?? 0) + shift);
    writeClipTiming(copy.writable(top), { start, trackIndex: trackOf(clip) });
    lengthenFilm(source, start + clip.duration);
    // Parts of a drawing name each other.
    const markup = copy
      .text()
      .replaceAll(/(url\(["']?#|href=["']#)([\w-]+)/g, (all, before, old: string) =>
        ids.has(old) ? `${before}${ids.get(old)}` : all,
      );
    source.insertInside(root, `  ${markup}\n    `);
    renamed.push(...ids);
  }
  const styled = renamed.reduce((text, [old, id]) => shareStyles(text, old, id), source.text());
  return editTimelineScript(assignEditIds(styled), (script) =>
    renamed.reduce((text, [old, id]) => copyTweens(text, copied.html, `#${old}`, `#${id}`, shift), script),
  );
}

/** A text is opened for each: two of them may share one rule. */
function shareStyles(html: string, old: string, id: string): string {
  if (old === id || !html.includes(`#${old}`)) return html;
  const source = openSource(html);
  shareIdStyles(source, old, id);
  return source.text();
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
