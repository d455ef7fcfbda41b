/** Writes a composition anew for the time that it now leaves out: only what changes is touched. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { SEAM_FADES, WORD_ATTRIBUTES, type HiddenTime } from '@vantora/studio-contracts/words/cutRecords.ts';
import { SAME_MOMENT } from '@vantora/studio-contracts/words/wordTime.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { parseNumeric, parseStartExpression } from '../contract/startExpression.ts';
import { readLanes } from '../lanes/automation.ts';
import { laneAfter, sourceTimeAt } from '../lanes/rateLane.ts';
import { lengthBefore } from '../source/filmSize.ts';
import type { OpenSource } from '../source/openSource.ts';
import { writeClipTiming } from '../timing/clipTiming.ts';
import { isMediaElement, mediaStartAttribute } from '../timing/mediaTiming.ts';
import { STYLED_LIKE_ATTR } from '../marks.ts';
import { linksOwnSheet, shareWithIds } from '../source/shareStyles.ts';
import { lend, ownText } from './attributeMemory.ts';
import { joinItems } from './cutPieces.ts';
import { hiddenTimeText } from './hiddenAttribute.ts';
import { createClock, joinStretches, tidy, type Clock, type Cut } from './hiddenTime.ts';
import { isCutClip, skippedBy, type Item, type Seam, type Timeline } from './openTimeline.ts';
import { placeItems, type Placed } from './placeItems.ts';
import { writeRoomTones } from './roomTones.ts';
import { writeAnimations } from './writeAnimations.ts';

/** `isHosted`: the composition's length is that of its host, which is written there. */
export function writeTimeline(timeline: Timeline, { isHosted }: { isHosted: boolean }): void {
  const clock = createClock(joinStretches(timeline.hidden));
  const gone = joinItems(timeline, clock);
  for (const { behind, wrapper, element, source } of gone.keys()) if (!behind) source.remove(wrapper ?? element);

  const places = placeItems(timeline.items, clock);
  const parents = new Set(timeline.items.map(({ element }) => element.getAttribute(WORD_ATTRIBUTES.joint)));
  writeAnimations(timeline, { clock, places, joined: gone.keys() });
  shareStyles(timeline, gone.keys());
  const out = new Set([...places.values()].flatMap(({ item, isOut }) => (isOut ? [item.element] : [])));
  const fades = fadesAt(timeline.seams);
  for (const place of places.values()) {
    const { item } = place;
    const isCutFrom = parents.has(item.id);
    if (!isCutFrom && !place.startCut && !place.endCut) forgetPieces(item);
    if (!place.isOut) writeTimes(place, places);
    if (isMediaElement(item.element)) writeSound(place, { clock, fades, isCutFrom });
  }
  for (const { item, isOut } of places.values()) writePlace(timeline.source, item, isOut, isOut && !liesIn(item, out));

  const { root, source, duration } = timeline;
  source.setAttribute(root, WORD_ATTRIBUTES.hidden, hiddenTimeText(hiddenTimes(timeline, clock, places, fades)));
  if (duration === null || isHosted) return;
  const ownLength = lengthBefore(root);
  const length = tidy(duration + timeline.clock.total - clock.total);
  writeNumber(source, root, ATTRIBUTE.duration, length);
  // A film that ends with its clips still does.
  if (ownLength !== undefined) source.setAttribute(root, ATTRIBUTE.grown, `${ownLength} ${length}`);
}

function shareStyles({ html, source, items }: Timeline, gone: Iterable<Item>): void {
  const changes = new Map<string, { come: string[]; gone: string[] }>();
  const changesOf = ({ family }: Item) => {
    if (!changes.has(family)) changes.set(family, { come: [], gone: [] });
    return changes.get(family)!;
  };
  for (const item of gone) if (!item.behind) changesOf(item).gone.push(item.element.id);
  for (const item of items) if (item.behind) changesOf(item).come.push(item.element.id);
  for (const [family, change] of changes) shareWithIds(source, family, change.come, change.gone);
  if (!linksOwnSheet(html)) return;
  for (const { behind, family, ...item } of items)
    if (behind && !item.element.hasAttribute(STYLED_LIKE_ATTR))
      item.source.setAttribute(item.element, STYLED_LIKE_ATTR, family);
}

/** A clip that is whole again has nothing in common with any other. */
function forgetPieces({ source, element }: Item): void {
  if (element.hasAttribute(WORD_ATTRIBUTES.joint)) return;
  source.setAttribute(element, WORD_ATTRIBUTES.splitRoot, null);
  lend(source, element, ATTRIBUTE.room, undefined);
}

function liesIn({ element }: Item, out: ReadonlySet<HtmlElement>): boolean {
  for (let at = element.parentElement; at; at = at.parentElement) if (out.has(at)) return true;
  return false;
}

function writeTimes({ item, start, end }: Placed, places: ReadonlyMap<Item, Placed>): void {
  const { source, element } = item;
  if (!element.hasAttribute(ATTRIBUTE.duration) && element.hasAttribute(ATTRIBUTE.derivedEnd))
    writeClipTiming(source.writable(element), {}); // an end would have to be moved as well
  const own = parseStartExpression(ownText(element, ATTRIBUTE.start));
  if (own?.kind === 'reference' && isStillAt(own, start, places)) lend(source, element, ATTRIBUTE.start, undefined);
  else if (own?.kind === 'reference') lend(source, element, ATTRIBUTE.start, String(start));
  else writeNumber(source, element, ATTRIBUTE.start, start, 0);
  if (end !== null && element.hasAttribute(ATTRIBUTE.duration))
    writeNumber(source, element, ATTRIBUTE.duration, tidy(end - start));
}

/** Whether counting from another element still leads to where this one begins. */
function isStillAt(own: { refId: string; offset: number }, start: Seconds, places: ReadonlyMap<Item, Placed>): boolean {
  for (const { item, end, isOut } of places.values())
    if (item.element.id === own.refId)
      return !isOut && end !== null && Math.abs(Math.max(0, end + own.offset) - start) <= SAME_MOMENT;
  return false;
}

/** As the author has written it, wherever that says the same. `usual`: what it means to have none. */
function writeNumber(source: OpenSource, element: HtmlElement, name: string, value: number, usual?: number): void {
  const [own, written] = [ownText(element, name), element.getAttribute(name)];
  const isOwn = Math.abs((parseNumeric(own) ?? usual ?? NaN) - value) < 1e-7;
  if (isOwn) return lend(source, element, name, undefined);
  if (Math.abs((parseNumeric(written) ?? usual ?? NaN) - value) < 1e-7) return;
  const isPiece = element.hasAttribute(WORD_ATTRIBUTES.joint);
  if (!isPiece && (written === null || written !== String(parseNumeric(written))))
    lend(source, element, name, String(value));
  else source.setAttribute(element, name, String(value));
}

/** What it plays of its file, and how it begins and ends. */
function writeSound(
  { item, startCut, endCut, isOut }: Placed,
  { clock, fades, isCutFrom }: { clock: Clock; fades: Fades; isCutFrom: boolean },
): void {
  const { source, element, whole, media, speed } = item;
  // What is out of the film waits with all that it has.
  const skipped = isOut ? 0 : skippedBy(clock, whole.from);
  const name = element.hasAttribute('loop') ? ATTRIBUTE.loopOffset : mediaStartAttribute(element);
  writeNumber(source, element, name, tidy(media + sourceTimeAt(speed, skipped)), 0);

  const lanes = readLanes(ownText(element, ATTRIBUTE.automation)).map((lane) => laneAfter(lane, skipped));
  if (lanes.length > 0)
    lend(source, element, ATTRIBUTE.automation, skipped === 0 ? undefined : JSON.stringify({ version: 1, lanes }));
  if (element.hasAttribute('muted')) return;
  const next = isCutFrom && whole.to !== null ? clock.filmStart(whole.to).cut : undefined;
  fadeSeam(item, ATTRIBUTE.fadeIn, startCut && fades(startCut)[1], element.hasAttribute(WORD_ATTRIBUTES.joint));
  const before = endCut ?? next;
  fadeSeam(item, ATTRIBUTE.fadeOut, before && fades(before)[0], isCutFrom);
}

/**
 * Without `seconds` it is no seam. A fade that a piece has of its own is at the other end of its clip, so nothing has to
 * be remembered where it was cut.
 */
function fadeSeam({ source, element }: Item, name: string, seconds: Seconds | undefined, isPiece: boolean): void {
  const fadeOf = (text: string | null) => parseNumeric(text) ?? 0;
  const written = fadeOf(element.getAttribute(name));
  const isShort = seconds !== undefined && fadeOf(ownText(element, name)) < seconds;
  if (!isPiece) lend(source, element, name, isShort ? String(seconds) : undefined);
  else if (isShort) source.setAttribute(element, name, String(seconds));
  else if (seconds === undefined && Object.values<number>(SEAM_FADES).includes(written))
    source.setAttribute(element, name, '0');
}

type Fades = (cut: Cut) => readonly [out: Seconds, into: Seconds];

function fadesAt(seams: readonly Seam[]): Fades {
  return ({ from, to }) => [
    seams.find((seam) => isSame(seam.from, from))?.fades[0] ?? SEAM_FADES.quiet,
    seams.find((seam) => isSame(seam.to, to))?.fades[1] ?? SEAM_FADES.quiet,
  ];
}

const isSame = (one: Seconds, other: Seconds) => Math.abs(one - other) <= SAME_MOMENT;

/** `isWrapped`: it leaves the film by itself, not with something that it lies in. */
function writePlace(page: OpenSource, item: Item, isOut: boolean, isWrapped: boolean): void {
  const [opening, closing] = [`<template ${WORD_ATTRIBUTES.cut}="">`, '</template>'];
  if (item.behind) {
    const text = item.source.text();
    page.insertAfter(item.behind.wrapper ?? item.behind.element, isOut ? opening + text + closing : text);
  } else if (item.wrapper && !isOut) page.unwrap(item.wrapper);
  else if (!item.wrapper && isWrapped) page.wrap(item.element, opening, closing);
}

function hiddenTimes(timeline: Timeline, clock: Clock, places: ReadonlyMap<Item, Placed>, fadesOf: Fades) {
  const { byAgent, tweens } = timeline;
  const toneAt = writeRoomTones(timeline, clock, fadesOf);
  const beside = neighbours([...places.values()]);
  const times = new Map<Cut, HiddenTime>();
  for (const cut of clock.cuts) {
    const agent = byAgent.flatMap((one): [number, number][] => {
      const [from, to] = [Math.max(one.from, cut.from), Math.min(one.to, cut.to)];
      return to - from > SAME_MOMENT ? [[tidy(from - cut.from), tidy(to - cut.from)]] : [];
    });
    const [fades, tone] = [fadesOf(cut) as [Seconds, Seconds], toneAt.get(cut)];
    times.set(cut, {
      at: tidy(cut.at),
      seconds: tidy(cut.to - cut.from),
      ...beside(cut),
      ...(fades.some((seconds) => seconds !== SEAM_FADES.quiet) && { fades }),
      ...(tone !== undefined && { tone }),
      ...(agent.length > 0 && { agent }),
      edges: {},
    });
  }
  for (const { item, startCut, endCut } of places.values()) {
    const { whole, id } = item;
    if (startCut) edgesOf(startCut, id)[0] = tidy(whole.from - startCut.from);
    if (endCut) edgesOf(endCut, id)[1] = tidy(whole.to! - endCut.from);
  }
  for (const [key, whole] of tweens) {
    const { cut } = clock.filmStart(whole);
    if (cut) edgesOf(cut, key)[0] = tidy(whole - cut.from);
  }
  return [...times.values()];

  function edgesOf(cut: Cut, id: string) {
    return (times.get(cut)!.edges[id] ??= [null, null]);
  }
}

/**
 * A cut goes with the clip that it was taken from, wherever somebody moves that. Where nothing is left of that clip, the
 * ones on both sides tell where the cut is, else what it lies in.
 */
function neighbours(places: readonly Placed[]): (cut: Cut) => Pick<HiddenTime, 'beside'> {
  const shown = places.filter(({ isOut }) => !isOut);
  const media = shown.filter(({ item }) => item.recordings.length > 0);
  const owners = new Map<Cut, NonNullable<HiddenTime['beside']>>();
  const own = media.filter(({ item }) => isCutClip(item));
  for (const { item, endCut } of own) if (endCut) owners.set(endCut, { id: item.id, by: 'end', isOwn: true });
  for (const { item, startCut } of own) if (startCut) owners.set(startCut, { id: item.id, by: 0, isOwn: true });
  const keyOf = (seconds: Seconds) => Math.round(seconds * 1000);
  const ends = new Map(media.flatMap(({ item, end }) => (end === null ? [] : [[keyOf(end), item.id] as const])));
  const starts = new Map(media.map(({ item, start }) => [keyOf(start), item.id]));
  return (cut) => {
    const owner = owners.get(cut);
    if (owner) return { beside: owner };
    const near = [0, -1, 1].map((step) => keyOf(cut.at) + step);
    const before = near.map((key) => ends.get(key)).find(Boolean);
    if (before) return { beside: { id: before, by: 'end' } };
    const behind = near.map((key) => starts.get(key)).find(Boolean);
    if (behind) return { beside: { id: behind, by: 0 } };
    const around = shown.find(({ start, end }) => start < cut.at && (end ?? 0) > cut.at);
    return around ? { beside: { id: around.item.id, by: tidy(cut.at - around.start) } } : {};
  };
}
