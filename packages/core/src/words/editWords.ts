/**
 * Cuts, silences and puts back a stretch of a recording in the page that plays it. Scenes in files of their own, captions
 * and word-linked texts do not follow yet.
 */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { CUT_ATTR, recordsOf, WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import type { WordEdit, WordStretch } from '@vantora/studio-contracts/words/wordStretch.ts';
import { idSelector } from '../contract/idSelector.ts';
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';
import { parseNumeric, parseStartExpression } from '../contract/startExpression.ts';
import { applyPositionPlans, type PositionPlan } from '../gsap/retimeTweens.ts';
import { cutElement } from '../source/cutElement.ts';
import { assignEditIds } from '../source/editIds.ts';
import { openSource, type OpenSource } from '../source/openSource.ts';
import { removeElements } from '../source/patchElement.ts';
import { editTimelineScript } from '../source/timelineScript.ts';
import { readClipTiming, writeClipTiming } from '../timing/clipTiming.ts';
import { mediaStartAttribute } from '../timing/mediaTiming.ts';
import { compositionAround, createRuntimeStartTimeResolver } from '../timing/startTimeResolver.ts';
import { markWordCuts } from './markWordCuts.ts';
import { mediaClipsOf, playingClips, type PlayingClip } from './playingClips.ts';

type Stretch = Pick<WordStretch, 'src' | 'from' | 'to' | 'take'>;

/** Seconds: the rounding of written times. */
const NEAR = 0.003;
/** Seconds: less than this is no cut of its own. */
const SLIVER = 0.01;
const NOTHING_PLAYS = 'The film does not play these words.';
const VOLUME_BEFORE = 'data-words-volume';

/** Throws a refusal where it cannot be done. */
export function editWords(html: string, { kind, ...stretch }: WordEdit): string {
  const page = assignEditIds(html);
  if (kind === 'mute') return silence(page, stretch, `mute-${Math.round(stretch.from * 1000)}`);
  return kind === 'cut' ? cut(page, stretch) : (unsilence(page, stretch) ?? putBack(page, stretch));
}

/** Silences the stretch, and lays new speech over it. */
export function fixWords(
  html: string,
  { audio, duration, ...stretch }: Stretch & { audio: ProjectPath; duration: Seconds },
): string {
  const id = `fix-${Math.round(stretch.from * 1000)}`;
  const source = openSource(silence(assignEditIds(html), stretch, id));
  const pieces = piecesOf(source, stretch);
  const start = pieces[0]!.start;
  if (pieces.some((piece) => Math.abs(piece.start - start) > NEAR))
    throw new Refusal('The film plays these words more than once.');
  const tracks = source.page.querySelectorAll(`[${names.start}]`).map((clip) => readClipTiming(clip).trackIndex);
  const attributes = {
    id: `words-${id}`,
    class: 'clip',
    src: audio.split('/').map(encodeURIComponent).join('/'),
    [names.start]: String(roundForSource(start)),
    [names.duration]: String(roundForSource(duration)),
    [names.trackIndex]: String(Math.max(...tracks) + 1),
    [names.volume]: pieces[0]!.element.getAttribute(VOLUME_BEFORE) ?? '1',
    [WORD_ATTRIBUTES.fix]: id,
  };
  const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${escapeAttribute(value, '"')}"`);
  source.insertAfter(pieces.at(-1)!.element, `<audio${written.join('')}></audio>`);
  return assignEditIds(source.text());
}

const targetOf = (element: HtmlElement) => ({ vnaId: element.getAttribute(names.editId)! });

const takesOf = ({ page }: OpenSource, { src, take }: Stretch) =>
  playingClips(mediaClipsOf(page), (clip) => clip.src === src, take?.split('#').at(-1));

const piecesOf = (source: OpenSource, stretch: Stretch) =>
  takesOf(source, stretch).filter(({ from, playsTo }) => from < stretch.to - NEAR && playsTo > stretch.from + NEAR);

const plays = (html: string, stretch: Stretch) => piecesOf(openSource(html), stretch).length > 0;

/** Cuts the clips at both ends of the stretch, so that each plays within it or outside of it. */
function isolate(html: string, stretch: Stretch): string {
  const source = openSource(html);
  const pieces = piecesOf(source, stretch);
  if (pieces.length === 0) throw new Refusal(NOTHING_PLAYS);
  for (const { element, family, from, playsTo, start, rate } of pieces) {
    const edge = [stretch.to, stretch.from].find((second) => second > from + NEAR && second < playsTo - NEAR);
    if (edge === undefined) continue;
    source.setAttribute(element, WORD_ATTRIBUTES.splitRoot, family);
    let number = 2;
    while (source.page.getElementById(`${family}-${number}`)) number += 1;
    const request = {
      target: targetOf(element),
      splitTime: roundForSource(start + (edge - from) / rate),
      newId: `${family}-${number}`,
    };
    const halves = cutElement(source.text(), request);
    if (!halves) throw new Error('The clip to split is missing from the film.');
    // What was cut out before the first half was not before the second.
    const after = openSource(assignEditIds(halves.html));
    after.setAttribute(after.find({ id: halves.newId })!, CUT_ATTR, null);
    return isolate(after.text(), stretch);
  }
  return html;
}

function cut(html: string, stretch: Stretch): string {
  let text = isolate(html, stretch);
  for (let pieces; (pieces = piecesOf(openSource(text), stretch)).length > 0;) {
    // A picture and its sound lose the same seconds of the film.
    const { start, duration, from, playsTo } = pieces.at(-1)!;
    const together = pieces.filter((piece) => Math.abs(piece.start - start) < NEAR);
    const ranges = new Map(together.map(({ family }) => [family, { a: from, b: playsTo }]));
    const closed = shiftFilm(
      removeElements(
        text,
        together.map(({ element }) => targetOf(element)),
      ),
      start,
      -duration,
    );
    text = markWordCuts(closed, { src: stretch.src, from: stretch.from, to: stretch.to, ranges, times: [start] });
  }
  return text;
}

function putBack(html: string, stretch: Stretch): string {
  const isIt = (record: { from: number; to: number }) =>
    record.from < stretch.to - NEAR && record.to > stretch.from + NEAR;
  const recordOn = ({ element }: PlayingClip) => recordsOf(element.getAttribute(CUT_ATTR)).find(isIt);
  let text = html;
  const stillCut: Stretch[] = [];
  for (let marked; (marked = takesOf(openSource(text), stretch).filter(recordOn)).length > 0;) {
    const [first] = marked as [PlayingClip];
    const { from, to, a = from, b = to } = recordOn(first)!;
    stillCut.push({ ...stretch, from, to: stretch.from }, { ...stretch, from: stretch.to, to });
    const isBehind = Math.abs(first.from - b) < NEAR;
    const [at, seconds] = [isBehind ? first.start : first.start + first.duration, (b - a) / first.rate];
    const source = openSource(shiftFilm(text, at, seconds));
    for (const piece of marked.filter(({ start }) => Math.abs(start - first.start) < NEAR)) {
      const element = source.find(targetOf(piece.element))!;
      const records = recordsOf(element.getAttribute(CUT_ATTR)).filter((record) => !isIt(record));
      source.setAttribute(element, CUT_ATTR, records.length > 0 ? JSON.stringify(records) : null);
      writeClipTiming(source.writable(element), {
        start: roundForSource(piece.start),
        duration: roundForSource(piece.duration + seconds),
      });
      if (isBehind) source.setAttribute(element, mediaStartAttribute(element), String(roundForSource(a)));
    }
    text = source.text();
  }
  if (text === html) throw new Refusal('Nothing was cut or silenced there.');
  // What lies before and after these words in a longer cut stays out; but no take loses what it played all along.
  for (const rest of stillCut)
    if (rest.to - rest.from > SLIVER && plays(text, rest) && !plays(html, rest)) text = cut(text, rest);
  return text;
}

/** Opens a gap at a second of the film, or closes the one that begins there. What runs across it grows or shrinks. */
function shiftFilm(html: string, at: Seconds, by: Seconds): string {
  const source = openSource(html);
  const root = source.page.querySelector(`[${names.compositionId}]`)!;
  const times = createRuntimeStartTimeResolver({ documentRef: source.page });
  const moved = (time: Seconds, isStart: boolean) =>
    time < at + (isStart ? -NEAR : NEAR) ? time : Math.max(at, time + by);
  const plans: PositionPlan[] = [];
  const clips = source.page
    .querySelectorAll(`[${names.start}]`)
    .filter((element) => compositionAround(element) === root)
    .map((element) => ({
      element,
      start: times.resolveStartForElement(element),
      length: times.resolveDurationForElement(element),
    }));
  for (const { element, start, length } of clips) {
    const now = roundForSource(moved(start, true));
    const duration = length === null ? null : roundForSource(moved(start + length, false) - now);
    if (duration !== null && duration <= 0)
      throw new Refusal(
        `“${element.getAttribute(names.label) ?? element.id}” is on only during these words. Move or delete it first.`,
      );
    const isFixed = parseStartExpression(element.getAttribute(names.start))?.kind === 'absolute';
    if (isFixed && Math.abs(now - start) > NEAR) writeClipTiming(source.writable(element), { start: now });
    if (duration !== null && Math.abs(duration - length!) > NEAR)
      writeClipTiming(source.writable(element), { duration });
    if (element.id && Math.abs(now - start) > NEAR)
      plans.push({ kind: 'shift', targetSelector: idSelector(element.id), delta: now - start });
  }
  const declared = parseNumeric(root.getAttribute(names.duration));
  if (declared !== null) source.setAttribute(root, names.duration, String(roundForSource(declared + by)));
  return editTimelineScript(source.text(), (script) => applyPositionPlans(script, plans, source.page).script);
}

function silence(html: string, stretch: Stretch, id: string): string {
  const source = openSource(isolate(html, stretch));
  for (const { element } of piecesOf(source, stretch)) {
    if (element.hasAttribute(WORD_ATTRIBUTES.fix)) continue;
    source.setAttribute(element, VOLUME_BEFORE, element.getAttribute(names.volume));
    source.setAttribute(element, names.volume, '0');
    source.setAttribute(element, WORD_ATTRIBUTES.fix, id);
  }
  return source.text();
}

/** Null where nothing of the stretch is silenced. */
function unsilence(html: string, stretch: Stretch): string | null {
  const source = openSource(html);
  const silenced = piecesOf(source, stretch).filter(({ element }) => element.hasAttribute(WORD_ATTRIBUTES.fix));
  const spoken = new Set(
    silenced.map(({ element }) => source.find({ id: `words-${element.getAttribute(WORD_ATTRIBUTES.fix)}` })),
  );
  for (const speech of spoken) if (speech) source.remove(speech);
  for (const { element } of silenced) {
    source.setAttribute(element, names.volume, element.getAttribute(VOLUME_BEFORE));
    for (const name of [VOLUME_BEFORE, WORD_ATTRIBUTES.fix]) source.setAttribute(element, name, null);
  }
  return silenced.length > 0 ? source.text() : null;
}
