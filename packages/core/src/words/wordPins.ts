import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
/** Elements that stay on spoken words, wherever cuts and moves take these. */
import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import { wordSpans, type WordClip } from '@vantora/studio-contracts/words/wordSpans.ts';
import { decodePath, fileOfAddress, resolveProjectPath, scenePathOf } from '../references/projectPaths.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseComposition } from '../contract/parseComposition.ts';
import { parseNumeric } from '../contract/startExpression.ts';
import { openSource } from '../source/openSource.ts';
import { clipSpeed } from '../lanes/rateLane.ts';
import { createRuntimeStartTimeResolver } from '../timing/startTimeResolver.ts';
import { mediaClipsOf } from './playingClips.ts';

/** `from` and `to` are seconds of the recording. */
interface Pin {
  src: ProjectPath;
  from: Seconds;
  to: Seconds;
}

export type SpokenWord = Span & { text: string };

/** Where a film plays its recordings, and when each of its pages begins, on the film's clock. */
export interface FilmSpeech {
  clips: Map<ProjectPath, WordClip[]>;
  pageStarts: Map<ProjectPath, Seconds>;
}

/** The timing that each pinned element of a page had when it was last looked at. */
export type PinStamps = ReadonlyMap<string, string>;

export const pinKey = (src: ProjectPath, from: Seconds, to: Seconds) =>
  `${encodeURIComponent(src)} ${roundForSource(from)} ${roundForSource(to)}`;

function readPin(value: string): Pin | null {
  const [src = '', from = null, to = null, ...rest] = value.trim().split(/\s+/);
  const [start, end] = [parseNumeric(from), parseNumeric(to)];
  const path = resolveProjectPath('', decodePath(src));
  return path && start !== null && end !== null && start <= end && !rest.length
    ? { src: path, from: start, to: end }
    : null;
}

function pinnedIn(page: HtmlDocument) {
  const counts = new Map<string, number>();
  return page.querySelectorAll(`[${WORD_ATTRIBUTES.pin}]`).map((element) => {
    const value = element.getAttribute(WORD_ATTRIBUTES.pin)!.trim();
    const number = counts.get(value) ?? 0;
    counts.set(value, number + 1);
    return { element, value, key: `${value}#${number}`, pin: readPin(value) };
  });
}

const stampOf = (element: HtmlElement) =>
  `${element.getAttribute(ATTRIBUTE.start) ?? ''} ${element.getAttribute(ATTRIBUTE.duration) ?? ''}`;

export const pinStampsOf = (html: string): PinStamps =>
  new Map(pinnedIn(parseComposition(html)).map(({ key, element }) => [key, stampOf(element)]));

export const pinnedRecordings = (html: string): ProjectPath[] =>
  pinnedIn(parseComposition(html)).flatMap(({ pin }) => pin?.src ?? []);

/** From the film's page through all the scenes that it mounts. */
export function filmSpeechOf(pages: ReadonlyMap<ProjectPath, string>): FilmSpeech {
  const speech: FilmSpeech = { clips: new Map(), pageStarts: new Map() };
  const silent = [WORD_ATTRIBUTES.pin, WORD_ATTRIBUTES.roomTone, ATTRIBUTE.hidden];

  function read(path: ProjectPath, begins: Seconds, above: readonly ProjectPath[]) {
    const page = parseComposition(pages.get(path)!);
    if (!speech.pageStarts.has(path)) speech.pageStarts.set(path, begins);
    for (const { element, src, start, duration, from, rate, speed } of mediaClipsOf(page, path)) {
      if (silent.some((name) => element.hasAttribute(name))) continue;
      const clip = {
        start: begins + start,
        duration,
        playbackStart: from,
        playbackRate: rate,
        speed: clipSpeed(speed),
      };
      // Scenes name their media from their own folder or from the project's.
      for (const name of new Set([src, fileOfAddress(element.getAttribute('src') ?? '', { folder: '' })?.path ?? src]))
        speech.clips.set(name, [...(speech.clips.get(name) ?? []), clip]);
    }
    const times = createRuntimeStartTimeResolver({ documentRef: page });
    for (const host of page.querySelectorAll(`[${ATTRIBUTE.compositionSrc}]:not([${ATTRIBUTE.hidden}])`)) {
      const scene = scenePathOf(host.getAttribute(ATTRIBUTE.compositionSrc)!, path, (file) => pages.has(file));
      if (scene && pages.has(scene) && scene !== path && !above.includes(scene))
        read(scene, begins + times.resolveClockZero(host), [...above, path]);
    }
  }
  if (pages.has(FILM_PAGE)) read(FILM_PAGE, 0, []);
  return speech;
}

/** Nothing while it cannot be told. Of words that the film plays several times, those nearest to `near`. */
function windowOf(
  { from, to }: Pin,
  clips: readonly WordClip[] | undefined,
  words: readonly SpokenWord[] | undefined,
  near: Seconds,
): Span | 'gone' | undefined {
  const under = words?.filter(({ start, end }) => (start + end) / 2 >= from && (start + end) / 2 <= to) ?? [];
  if (!clips || !under.length) return undefined;
  const runs: Span[] = [];
  let lastSaid = Infinity;
  for (const { start, end, word } of wordSpans(under, clips)) {
    if (word.start > lastSaid) runs.at(-1)!.end = end;
    else runs.push({ start, end });
    lastSaid = word.start;
  }
  return runs.toSorted((a, b) => Math.abs(a.start - near) - Math.abs(b.start - near))[0] ?? 'gone';
}

export interface RepinParts {
  speech: FilmSpeech;
  /** The words of each recording; one without a transcript is missing. */
  words: ReadonlyMap<ProjectPath, readonly SpokenWord[]>;
  /** Nothing at the first look. */
  before: PinStamps | undefined;
}

/**
 * Moves a page's pinned elements to their words, and removes those whose words were all cut. What somebody has timed by
 * hand since the last look stays where it is, and loses its pin.
 */
export function repinPage(
  path: ProjectPath,
  html: string,
  { speech, words, before }: RepinParts,
): { html: string; removed: string[] } {
  const begins = speech.pageStarts.get(path);
  const removed: string[] = [];
  if (begins === undefined) return { html, removed }; // the film does not show this page
  const source = openSource(html);
  const times = createRuntimeStartTimeResolver({ documentRef: source.page });
  const gone = new Set<HtmlElement>();
  const isInGone = (element: HtmlElement | null): boolean =>
    element !== null && (gone.has(element) || isInGone(element.parentElement));

  for (const { element, value, key, pin } of pinnedIn(source.page)) {
    if (!element.sourceCodeLocation || isInGone(element)) continue;
    const stamp = stampOf(element);
    const isByHand = before?.has(key) === true && before.get(key) !== stamp;
    const unpin = () => source.setAttribute(element, WORD_ATTRIBUTES.pin, null);
    const near = begins + times.resolveStartForElement(element);
    const window = pin ? windowOf(pin, speech.clips.get(pin.src), words.get(pin.src), near) : undefined;

    if (window === undefined) {
      if (isByHand) unpin();
    } else if (window === 'gone') {
      if (isByHand || before?.has(key) === false) unpin();
      else if (isClosed(element)) {
        source.remove(element);
        gone.add(element);
        removed.push(value);
      }
    } else {
      const start = roundForSource(Math.max(0, window.start - begins - times.resolveHostStartForElement(element)));
      const duration = roundForSource(window.end - window.start);
      if (stamp === `${start} ${duration}`) continue;
      if (isByHand) unpin();
      else {
        source.setAttribute(element, ATTRIBUTE.start, String(start));
        source.setAttribute(element, ATTRIBUTE.duration, String(duration));
      }
    }
  }
  return { html: source.text(), removed };
}

/** An element without its end tag holds whatever follows it. */
const isClosed = ({ sourceCodeLocation, childNodes }: HtmlElement) =>
  sourceCodeLocation?.endTag !== undefined || childNodes.length === 0;
