/** A composition whose words are edited: everything in it that has a time, on the film's clock and on the whole one. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { SEAM_FADES, WORD_ATTRIBUTES, type HiddenTime } from '@vantora/studio-contracts/words/cutRecords.ts';
import { SAME_MOMENT } from '@vantora/studio-contracts/words/wordTime.ts';
import { CAPTION_ATTRIBUTES, COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseNumeric } from '../contract/startExpression.ts';
import { readSpeed, sourceTimeAt, type Rate } from '../lanes/rateLane.ts';
import type { OpenSource } from '../source/openSource.ts';
import { isMediaElement, readElementPlaybackRate, readMediaStart } from '../timing/mediaTiming.ts';
import { isHost, type StartTimeResolver } from '../timing/startTimeResolver.ts';
import { ownText } from './attributeMemory.ts';
import { readHiddenTime } from './hiddenAttribute.ts';
import { createClock, joinStretches, tidy, type Clock, type Stretch } from './hiddenTime.ts';
import { familyOf, recordingsOf } from './playingClips.ts';

export interface Item {
  element: HtmlElement;
  /** The text that the element stands in: the page, or, for a new piece, a text of its own. */
  source: OpenSource;
  /** Its edit id, and that of the piece that it was cut from. */
  id: string;
  joint: string | null;
  family: string;
  /** The recording that it plays, under each name that may be meant. */
  recordings: readonly ProjectPath[];
  /** Seconds of the film. Null: until the film ends. */
  start: Seconds;
  end: Seconds | null;
  /** The same on the whole clock, where nothing is missing. */
  whole: { from: Seconds; to: Seconds | null };
  /** Second of its file at its whole beginning. */
  media: Seconds;
  rate: number;
  /** The same, or how it changes from the second `whole.from` on. */
  speed: Rate;
  /** The template that it lies in while the film leaves it out. */
  wrapper: HtmlElement | null;
  /** New pieces stand behind this one, and are in no page yet. */
  behind?: Item;
}

export interface Timeline {
  path: ProjectPath;
  /** As it was opened. */
  html: string;
  source: OpenSource;
  root: HtmlElement;
  /** As the page was opened. */
  clock: Clock;
  hidden: Stretch[];
  /** What of it agents have cut. */
  byAgent: Stretch[];
  /** How the sound goes over the joins. */
  seams: Seam[];
  items: Item[];
  /** The last one that a new piece was given, by family. */
  numbers: Map<string, number>;
  /** What tweens remember, by their key: seconds of the whole clock. */
  tweens: Map<string, Seconds>;
  /** Null: the composition does not say how long it is. */
  duration: Seconds | null;
}

/** A cut as it was made; where the film leaves out other time by now, it no longer says anything of that edge. */
export interface Seam extends Stretch {
  fades: readonly [out: Seconds, into: Seconds];
  /** A clip (edit id), or what a new one is to play. */
  tone?: string | { src: ProjectPath; from: Seconds };
}

interface Found {
  element: HtmlElement;
  wrapper: HtmlElement | null;
  /** It lies in something that was cut. */
  isInside: boolean;
}

export function openTimeline(
  source: OpenSource,
  root: HtmlElement,
  { path, html, times }: { path: ProjectPath; html: string; times: StartTimeResolver },
): Timeline {
  const written = readHiddenTime(root.getAttribute(WORD_ATTRIBUTES.hidden));
  const tones = new Set(written.map(({ tone }) => tone));
  const found = timedIn(root).filter(({ element }) => !tones.has(idOf(element)));
  const inFilm = new Map(found.filter(({ isInside }) => !isInside).map(({ element }) => [idOf(element), element]));
  const spanOf = (element: HtmlElement) => {
    const start = tidy(times.resolveMediaStartForElement(element) - times.resolveHostStartForElement(element));
    const duration = times.resolveDurationForElement(element);
    return { start, end: duration === null ? null : tidy(start + duration) };
  };
  const hidden = placed(written, inFilm, spanOf);
  const stretches = stretchesOf(hidden);
  const clock = createClock(joinStretches(stretches));
  const seams = hidden.flatMap(({ fades = NO_FADES, tone }, number): Seam[] =>
    tone === undefined && fades === NO_FADES
      ? []
      : [{ ...stretches[number]!, fades, ...(tone !== undefined && { tone }) }],
  );
  const byAgent = hidden.flatMap(({ agent = [] }, number) =>
    agent.map(([from, to]) => ({ from: stretches[number]!.from + from, to: stretches[number]!.from + to })),
  );
  const memory = rememberedEdges(hidden, stretches);

  const items = found.flatMap(({ element, wrapper, isInside }): Item[] => {
    const id = idOf(element);
    const edges = memory.get(id);
    const isOut = wrapper !== null || (isInside && edges?.from !== undefined && edges.to !== undefined);
    if (isOut && !(edges?.from && edges.to)) return []; // nobody knows any more when it was
    const { start, end } = isOut ? { start: 0, end: 0 } : spanOf(element);
    // What somebody has moved since is where it was put.
    const from = edges?.from && (isOut || isNear(edges.from.at, start)) ? edges.from.whole : clock.wholeStart(start);
    const isEndKnown = edges?.to && (isOut || isNear(edges.to.at, end));
    const to = isEndKnown ? edges.to!.whole : end === null ? null : clock.wholeEnd(end);
    const rate = isMediaElement(element) ? readElementPlaybackRate(element) : 1;
    const skipped = isOut ? 0 : skippedBy(clock, from);
    const [recordings, family] = [recordingsOf(element, path), familyOf(element)];
    const speed = (isMediaElement(element) && readSpeed(ownText(element, ATTRIBUTE.automation))) || rate;
    const media = readMediaStart(element) - sourceTimeAt(speed, skipped);
    const joint = element.getAttribute(WORD_ATTRIBUTES.joint);
    return [
      { element, source, id, joint, family, recordings, start, end, whole: { from, to }, media, rate, speed, wrapper },
    ];
  });
  const tweens = new Map([...memory].flatMap(([id, { from }]) => (from ? [[id, from.whole] as const] : [])));
  const duration = parseNumeric(root.getAttribute(ATTRIBUTE.duration));
  return {
    path,
    html,
    source,
    root,
    clock,
    hidden: stretches,
    byAgent,
    seams,
    items,
    numbers: new Map(),
    tweens,
    duration,
  };
}

const NO_FADES = [SEAM_FADES.quiet, SEAM_FADES.quiet] as const;
const idOf = (element: HtmlElement) => element.getAttribute(ATTRIBUTE.editId) ?? '';
const isNear = (one: Seconds, other: Seconds | null) => other !== null && Math.abs(one - other) <= 2 * SAME_MOMENT;

/** Those of the composition itself, also where cuts have put them into templates; not those of compositions in it. */
function timedIn(root: HtmlElement): Found[] {
  const found: Found[] = [];
  const visit = (parent: HtmlElement, wrapper: HtmlElement | null, isInside: boolean) => {
    const children = parent.content ? parent.content.childNodes : parent.childNodes;
    for (const element of children) {
      if (!('tagName' in element)) continue;
      const child = element as HtmlElement;
      if (!child.sourceCodeLocation) continue;
      const isCut = child.tagName === 'template' && child.hasAttribute(WORD_ATTRIBUTES.cut);
      if (child.tagName === 'template' && !isCut) continue;
      // Captions are laid anew for the words that are left.
      if (child.hasAttribute(CAPTION_ATTRIBUTES.recording)) continue;
      if (child.hasAttribute(ATTRIBUTE.start) || isMediaElement(child) || isHost(child))
        found.push({ element: child, wrapper, isInside });
      // Only the first element of a template is what was cut; the others lie in it.
      if (!child.hasAttribute(ATTRIBUTE.compositionId)) visit(child, isCut ? child : null, isCut || isInside);
    }
  };
  visit(root, null, false);
  return found;
}

/** Cuts go with the clips beside them, wherever these have been moved. */
function placed(
  hidden: HiddenTime[],
  inFilm: ReadonlyMap<string, HtmlElement>,
  spanOf: (element: HtmlElement) => { start: Seconds; end: Seconds | null },
): HiddenTime[] {
  const here = hidden.flatMap((cut) => {
    const neighbour = cut.beside && inFilm.get(cut.beside.id);
    // Whoever deletes a clip deletes what was cut from it.
    if (!neighbour) return cut.beside?.isOwn ? [] : [cut];
    const { start, end } = spanOf(neighbour);
    const at = cut.beside!.by === 'end' ? end : start + cut.beside!.by;
    return at === null ? [cut] : [{ ...cut, at }];
  });
  return here.toSorted((a, b) => a.at - b.at);
}

function stretchesOf(hidden: readonly HiddenTime[]): Stretch[] {
  let before = 0;
  return hidden.map(({ at, seconds }) => {
    const from = tidy(at + before);
    before += seconds;
    return { from, to: tidy(from + seconds) };
  });
}

type Remembered = Record<'from' | 'to', { at: Seconds; whole: Seconds } | undefined>;

function rememberedEdges(hidden: readonly HiddenTime[], stretches: readonly Stretch[]): Map<string, Remembered> {
  const memory = new Map<string, Remembered>();
  for (const [number, { at, edges }] of hidden.entries())
    for (const [id, [start, end]] of Object.entries(edges)) {
      const known = memory.get(id) ?? { from: undefined, to: undefined };
      const whole = (behind: Seconds) => ({ at, whole: tidy(stretches[number]!.from + behind) });
      if (start !== null) known.from = whole(start);
      if (end !== null) known.to = whole(end);
      memory.set(id, known);
    }
  return memory;
}

/** It has lost words of its own; what merely began or ended in such time has not. */
export const isCutClip = ({ element }: Item): boolean => element.hasAttribute(WORD_ATTRIBUTES.splitRoot);

/** How much of what begins at a second of the whole clock the film leaves out before it shows any. */
export function skippedBy(clock: Clock, from: Seconds): Seconds {
  const { cut } = clock.filmStart(from);
  return cut ? tidy(cut.to - from) : 0;
}
