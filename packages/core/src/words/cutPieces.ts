/** Clips that are cut between two words, and joined again where nothing is missing between them any more. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import { SAME_MOMENT } from '@vantora/studio-contracts/words/wordTime.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE, freshEditId } from '../contract/names.ts';
import { readLanes } from '../lanes/automation.ts';
import { laneAfter, shiftRateLane, sourceTimeAt } from '../lanes/rateLane.ts';
import { STYLED_LIKE_ATTR } from '../marks.ts';
import { openSource } from '../source/openSource.ts';
import { lend, ownText } from './attributeMemory.ts';
import { tidy, type Clock } from './hiddenTime.ts';
import type { Item, Timeline } from './openTimeline.ts';

/**
 * Second of its file that an item plays at a second of the whole clock. What runs on across a cut, such as music, has not
 * left out anything there.
 */
export function mediaAt({ whole, media, speed }: Item, at: Seconds, { cuts }: Clock): Seconds {
  // Only cuts that lie wholly between the item's start and `at` count; one that touches either of
  // them does not. For an item from 10 with a cut from 12 to 15, second 20 comes after 10 - 3 = 7
  // played seconds.
  const passed = cuts.filter(({ from, to }) => from > whole.from + SAME_MOMENT && to < at - SAME_MOMENT);
  const played = passed.reduce((left, { from, to }) => left - (to - from), at - whole.from);
  return tidy(media + sourceTimeAt(speed, played));
}

/** `newId` names the second piece; without one it gets its family's next number. */
export function cutItem(timeline: Timeline, item: Item, at: Seconds, newId?: string): Item {
  // The second piece is built in a source of its own, from the element's markup, so edits to it
  // leave the first alone.
  const { element, source, whole, family } = item;
  const copy = openSource(source.outer(element));
  const piece = copy.page.querySelector('body > *, head > *')!;
  const id = freshEditId((other) => timeline.source.find({ vnaId: other }) !== null);
  // Lanes are read from the element's own text, not from a value lent for a cut, and are split at
  // seconds since the item's start.
  const lanes = readLanes(ownText(element, ATTRIBUTE.automation)).map((lane) => laneAfter(lane, at - whole.from));
  const pieceId = newId ?? nextId(timeline, family);
  const room = element.getAttribute(ATTRIBUTE.room) ?? (element.id || pieceId);
  // Fade-in and transition belong to the clip's beginning, which stays with the first piece. The
  // fade-out moves to the second, and has to be read here, before the first one's is set to 0
  // below.
  const attributes = {
    id: pieceId,
    [WORD_ATTRIBUTES.was]: null,
    [ATTRIBUTE.editId]: id,
    [ATTRIBUTE.fadeIn]: null,
    [ATTRIBUTE.transition]: null,
    [ATTRIBUTE.transitionSeconds]: null,
    [ATTRIBUTE.fadeOut]: ownText(element, ATTRIBUTE.fadeOut),
    [WORD_ATTRIBUTES.splitRoot]: family,
    [WORD_ATTRIBUTES.joint]: item.id,
    ...(element.localName !== 'audio' && { [ATTRIBUTE.room]: room }),
    ...(lanes.length > 0 && { [ATTRIBUTE.automation]: JSON.stringify({ version: 1, lanes }) }),
  };
  // Without fresh ids, the elements inside would share their edit ids with those in the first
  // piece.
  for (const inner of piece.querySelectorAll(`[${ATTRIBUTE.editId}]`))
    copy.setAttribute(inner, ATTRIBUTE.editId, freshEditId());
  for (const [name, value] of Object.entries(attributes)) copy.setAttribute(piece, name, value);
  source.setAttribute(element, WORD_ATTRIBUTES.splitRoot, family);
  if (element.localName !== 'audio') lend(source, element, ATTRIBUTE.room, room);
  // Giving back a lent value first also clears its memory, so the 0 written next counts as the
  // element's own text.
  lend(source, element, ATTRIBUTE.fadeOut, undefined);
  if (element.hasAttribute(ATTRIBUTE.fadeOut)) source.setAttribute(element, ATTRIBUTE.fadeOut, '0');

  // `joint` names the piece directly before, `behind` the first of the row: if A is cut into A and
  // B, and B into B and C, then C has B as its joint but A behind it.
  const second: Item = {
    ...item,
    element: piece,
    source: copy,
    id,
    joint: item.id,
    whole: { from: at, to: whole.to },
    media: mediaAt(item, at, timeline.clock),
    speed: shiftRateLane(item.speed, at - whole.from),
    wrapper: null,
    behind: item.behind ?? item,
  };
  item.whole = { from: whole.from, to: at };
  // What was cut from the first before is now cut from the second.
  for (const one of timeline.items) if (one.joint === item.id) link(one, id);
  // Added only after the loop above, since its joint is the item's id too and it would be linked
  // to itself. Its place right after the item lets joinItems meet the pieces in order.
  timeline.items.splice(timeline.items.indexOf(item) + 1, 0, second);
  return second;
}

function link(item: Item, to: string): void {
  item.joint = to;
  item.source.setAttribute(item.element, WORD_ATTRIBUTES.joint, to);
}

/**
 * A family's first new number is 2. The map remembers what was handed out, because a new piece
 * sits in its own source and a search of the film's source need not find it.
 */
function nextId({ source, numbers }: Timeline, family: string): string {
  let number = (numbers.get(family) ?? 1) + 1;
  while (source.find({ id: `${family}-${number}` })) number += 1;
  numbers.set(family, number);
  return `${family}-${number}`;
}

/** Joins what plays on from one another, and answers the pieces that are gone, each with the one that it went into. */
export function joinItems(timeline: Timeline, clock: Clock): Map<Item, Item> {
  const gone = new Map<Item, Item>();
  // Where a joined piece went, by its id. If B has gone into A, then C, whose joint is B, finds A
  // here and can join it in the same pass.
  const into = new Map<string, Item>();
  const byId = new Map(timeline.items.map((item) => [item.id, item]));
  for (const second of timeline.items) {
    const { joint } = second;
    if (joint === null) continue;
    const first = into.get(joint) ?? byId.get(joint);
    if (!first) continue;
    // Done before the test below, so that a piece that stays apart still names one that remains.
    if (first.id !== joint) link(second, first.id);
    if (!playsOn(first, second, clock)) continue;
    // The longer end is what the next piece in the row is measured against.
    first.whole.to = second.whole.to;
    lend(first.source, first.element, ATTRIBUTE.fadeOut, undefined);
    first.source.setAttribute(first.element, ATTRIBUTE.fadeOut, ownText(second.element, ATTRIBUTE.fadeOut));
    gone.set(second, first);
    into.set(second.id, first);
  }
  timeline.items = timeline.items.filter((item) => !gone.has(item));
  return gone;
}

/**
 * True where the second piece starts at the first one's end, in time and in its file, and looks
 * the same. At normal speed, a first piece from 0 to 5 that starts at 3 in its file needs a second
 * that starts at 8. An item with an open end joins nothing.
 */
function playsOn(first: Item, second: Item, clock: Clock): boolean {
  const seam = first.whole.to;
  return (
    seam !== null &&
    Math.abs(seam - second.whole.from) <= SAME_MOMENT &&
    Math.abs(mediaAt(first, seam, clock) - second.media) <= SAME_MOMENT &&
    !clock.filmEnd(seam).cut &&
    !clock.filmStart(seam).cut &&
    looksOf(first.element) === looksOf(second.element)
  );
}

/**
 * Left out of the comparison, since cutting and timing make these differ between pieces of one
 * clip.
 */
const ITS_OWN = new Set<string>([
  'id',
  ATTRIBUTE.editId,
  ATTRIBUTE.start,
  ATTRIBUTE.duration,
  ATTRIBUTE.mediaStart,
  ATTRIBUTE.playbackStart,
  ATTRIBUTE.loopOffset,
  ATTRIBUTE.fadeIn,
  ATTRIBUTE.fadeOut,
  ATTRIBUTE.transition,
  ATTRIBUTE.transitionSeconds,
  ATTRIBUTE.automation,
  ATTRIBUTE.room,
  STYLED_LIKE_ATTR,
  WORD_ATTRIBUTES.joint,
  WORD_ATTRIBUTES.splitRoot,
  WORD_ATTRIBUTES.was,
]);

/** What somebody may have changed on one piece alone: such pieces stay apart. */
function looksOf(element: HtmlElement): string {
  // Works on a clone, so the page keeps its attributes. Sorting makes their order irrelevant, and
  // inner edit ids go because cutItem made them different.
  const copy = element.clone();
  copy.attrs = copy.attrs.filter(({ name }) => !ITS_OWN.has(name)).toSorted((a, b) => (a.name < b.name ? -1 : 1));
  for (const inner of copy.querySelectorAll(`[${ATTRIBUTE.editId}]`)) inner.removeAttribute(ATTRIBUTE.editId);
  return copy.outerHTML;
}
