import { idSelector } from '@vantora/core/contract/idSelector.ts';
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { copyTweensToSelector } from '@vantora/core/gsap/cutTweens.ts';
import { flattenExpandedTweens } from '@vantora/core/gsap/flattenTweens.ts';
import { declaresBesideTimeline, valuesForOtherScript } from '@vantora/core/gsap/namesInUse.ts';
import { parseForWrite } from '@vantora/core/gsap/scriptPatch.ts';
import { insertTween, insertTweenStatement } from '@vantora/core/gsap/writeTweens.ts';
import { moveReferences } from '@vantora/core/references/moveReferences.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import { lengthenFilm } from '@vantora/core/source/filmSize.ts';
import { openSource, type OpenSource } from '@vantora/core/source/openSource.ts';
import { styleLike } from '@vantora/core/source/shareStyles.ts';
import { editTimelineScript, ensureTimelineScript, findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import { writeClipTiming } from '@vantora/core/timing/clipTiming.ts';
import { meets } from '@vantora/core/transitions/transitionTimes.ts';
import { elementsIn, type HtmlDocument, type HtmlElement } from '@vantora/parsers/html/document.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { targetOf } from '../clipKey.ts';
import { endOf } from '../tracks/trims.ts';
import { notInItsFile } from './clipSteps.ts';
import { aimElsewhere, aimsAtCopies, type CopiedElement } from './copiedAims.ts';
import { insertInRow } from './insertInRow.ts';
import type { Layer } from './layerSteps.ts';

/** Things as they were when they were copied; the page they came from may have changed since, or lost them. */
export interface CopiedClips {
  page: ProjectPath;
  html: string;
  clips: readonly TimelineElement[];
  /** Things of the picture that have no times of their own. */
  parts?: readonly Layer[];
}

export interface PastePlace {
  page: ProjectPath;
  /** Seconds by which the copies begin later than their originals did. */
  shift: Seconds;
  /** Whether the project has such a file: many pages name theirs from the project's folder, not from their own. */
  has?: ((path: ProjectPath) => boolean) | undefined;
  /** The id and the row of a clip's copy. */
  copyOf?: (clip: TimelineElement) => Pick<TimelineElement, 'id' | 'authoredTrack'>;
  /** A tween could not come along: it needs a name that this page's script lacks, or has no time of its own. */
  onLeftOut?: () => void;
}

/** Puts copies into a page, each under an id of its own, with the looks and tweens that it had. */
export function pasteClips(html: string, copied: CopiedClips, place: PastePlace): string {
  const { has, page, shift, onLeftOut } = place;
  const [from, source] = [openSource(copied.html), openSource(html)];
  const root = source.page.querySelector(`[${names.compositionId}]`);
  if (!root?.sourceCodeLocation) throw new Refusal('No composition root found in target source');
  const isSamePage = page === copied.page;
  const copies: CopiedElement[] = [];
  const links = new Map<string, string>();
  const taken = new Set<string>();

  function copyOf(
    original: Layer,
    put?: (copy: OpenSource, top: HtmlElement, id: string) => void,
    topId?: string,
    later: Seconds = 0,
  ): string {
    const element = from.find(original);
    if (!element) throw notInItsFile(original);
    // A page in another folder names the same files otherwise.
    const copy = openSource(moveReferences(from.outer(element), { from: copied.page, to: page, ...(has && { has }) }));
    const parts = [...elementsIn(copy.page.documentElement)].filter((part) => part.sourceCodeLocation);
    if (parts.some(runsCode))
      throw new Refusal("Couldn't paste: the copied element runs code (a script, an event handler or a script link)");
    const ids = new Map<string, string>();
    let own = '';
    for (const part of parts) {
      copy.setAttribute(part, names.editId, null);
      const old = part.id;
      if (old === '' && part !== parts[0]) continue;
      const wanted = (part === parts[0] && topId) || old || 'clip';
      const id = freeId(wanted, (other) => taken.has(other) || source.page.getElementById(other) !== null);
      taken.add(id);
      copy.setAttribute(part, 'id', id);
      if (old !== '') ids.set(old, id);
      if (part !== parts[0]) continue;
      own = id;
      put?.(copy, part, id);
    }
    copies.push({ original: element, id: own, ids, later });
    // Parts of a drawing name each other.
    return copy
      .text()
      .replaceAll(/(url\(["']?#|href=["']#)([\w-]+)/g, (all, before, old: string) =>
        ids.has(old) ? `${before}${ids.get(old)}` : all,
      );
  }

  for (const clip of copied.clips) {
    const before = clip.start - (clip.parentCompositionStart ?? 0);
    const start = roundForSource(before + shift);
    const planned = place.copyOf?.(clip);
    const put = (copy: OpenSource, top: HtmlElement, id: string) => {
      // Copies go together as their originals did, and not with those.
      for (const name of [names.link, names.syncOrigin, names.room]) {
        const old = top.getAttribute(name);
        if (old !== null && !links.has(old)) links.set(old, `link-${id}`);
        if (old !== null) copy.setAttribute(top, name, links.get(old)!);
      }
      // Beside its original nobody has asked for a transition; between two copies there is one as between those.
      const follows = copied.clips.some((other) => other.track === clip.track && meets(endOf(other), clip.start));
      if (!follows && isSamePage && source.find(targetOf(clip) ?? {}))
        for (const name of [names.transition, names.transitionSeconds]) copy.setAttribute(top, name, null);
      writeClipTiming(copy.writable(top), { start, trackIndex: planned?.authoredTrack ?? clip.authoredTrack });
    };
    const markup = copyOf({ ...targetOf(clip), label: clip.label }, put, planned?.id, start - before);
    lengthenFilm(source, start + clip.duration);
    if (clip.tag === 'audio') source.insertInside(root, `  ${markup}\n    `);
    else insertInRow(source, root, markup, planned?.authoredTrack ?? clip.authoredTrack);
  }
  for (const part of copied.parts ?? []) {
    const original = isSamePage && source.find(part);
    if (original) source.insertAfter(original, copyOf(part));
    else source.insertInside(root, `  ${copyOf(part)}\n    `);
  }

  const styled = copies
    .flatMap(({ ids }) => [...ids])
    .reduce((text, [old, id]) => styleLike(text, old, id), source.text());
  const script = findTimelineScript(copied.html)?.text ?? '';
  const scriptNow = findTimelineScript(html)?.text ?? '';
  // Another page does not know this one's names, and this one may have been written anew since.
  const isKnown = (name: string) =>
    isSamePage && (declaresBesideTimeline(scriptNow, name) || !declaresBesideTimeline(script, name));
  const ownAims = copies.flatMap(({ ids, later }) =>
    [...ids].map(([old, id]) => ({ selector: idSelector(old), inCopy: idSelector(id), later, rest: undefined })),
  );
  return [...ownAims, ...aimsAtCopies(script, from.page, copies, isSamePage)].reduce(
    (text, { selector, inCopy, later, rest }) => {
      const left = rest ? editTimelineScript(text, (now) => aimElsewhere(now, selector, rest)) : text;
      if (inCopy === undefined) return left;
      return addTweens(
        left,
        copiedTweens({ script, page: from.page }, selector, inCopy, { shift: later, isKnown, onLeftOut }),
      );
    },
    assignEditIds(styled),
  );
}

/** A second copy of it would run a second time, and declare all that it declares again. */
function runsCode({ localName, attrs }: HtmlElement): boolean {
  const isScriptLink = (value: string) => /^(?:java|vb)script:/i.test(value.replaceAll(/[^!-~]/g, ''));
  return (
    /^(?:script|object|embed|base|meta)$/.test(localName) ||
    attrs.some(
      ({ name, value }) => /^(?:on|srcdoc$)/.test(name) || (/href$|^src$|action$/.test(name) && isScriptLink(value)),
    )
  );
}

type AddTween = (script: string) => { script: string };

/** They are copied within the script that they came from, which may have lost them since, and lifted out of it. */
function copiedTweens(
  { script, page }: { script: string; page: HtmlDocument },
  old: string,
  selector: string,
  { shift, isKnown, onLeftOut }: Pick<PastePlace, 'shift' | 'onLeftOut'> & { isKnown: (name: string) => boolean },
): AddTween[] {
  const mark = '#vna-copy';
  const doubled = copyTweensToSelector(flattenExpandedTweens(script), old, mark, shift, page);
  const parse = parseForWrite(doubled);
  if (!parse) return [];
  const tweensOf = (target: string) => parse.located.filter(({ animation }) => animation.targetSelector === target);
  const added = tweensOf(mark).flatMap(({ call, animation: { properties } }): AddTween[] => {
    if (call.global)
      return [(text) => insertTween(text, { targetSelector: selector, method: 'set', properties, global: true })];
    const rest = valuesForOtherScript(doubled, parse, call, isKnown);
    if (rest === null) return [];
    return [
      (text) =>
        insertTweenStatement(text, (timeline) => `${timeline}.${call.method}(${JSON.stringify(selector)}${rest};`),
    ];
  });
  if (added.length < tweensOf(old).length) onLeftOut?.();
  return added;
}

function addTweens(html: string, tweens: readonly AddTween[]): string {
  if (tweens.length === 0) return html;
  return editTimelineScript(ensureTimelineScript(html), (script) =>
    tweens.reduce((text, add) => add(text).script, script),
  );
}

function freeId(wanted: string, isTaken: (id: string) => boolean): string {
  const name = wanted.replace(/-\d+$/, '');
  let id = wanted;
  for (let number = 2; isTaken(id); number += 1) id = `${name}-${number}`;
  return id;
}
