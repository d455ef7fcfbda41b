/** Where the film's words stand once they have arrived, and for how long: what a check needs to know of them. */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { authoredId } from '@vantora/core/frame/sources.ts';

interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

interface Stretch {
  from: number;
  to: number;
}

export type Word = { text: string } & Box;

/** A headline, a line, a label: words that are read together. Lengths are pixels of the frame. */
export interface WordBlock {
  text: string;
  /** How the page knows it: "#title", else its label or the name of its tag. */
  place: string;
  /** Seconds at which it stands still, and can be read: the longest time first. */
  still: [Stretch, ...Stretch[]];
  /** For how long any of it is in the frame. */
  shownSeconds: number;
  letterHeight: number;
  isCaption: boolean;
}

interface Player {
  renderSeek(seconds: number): Promise<unknown>;
}

/** Not to be read, or meant to leave the frame. */
const passedOver = `script, style, template, title, noscript, [aria-hidden="true"], [${names.hidden}], [${names.runsOut}]`;
const mostBlocks = 200;
const mostWords = 40;
const looks = 120;
const shortestStep = 0.1;
/** Words that stay are looked at early and late, since the picture behind them changes. */
const longStretch = 4;
const shortStretch = 0.8;
const mostStretches = 4;
/** People begin to read as soon as words stand. */
const arrival = 1.6;
const hiding = 'data-vna-unseen';

interface Look {
  at: number;
  box: Box;
  isInside: boolean;
  /** A box around it cuts it off, as it does with all figures of a counter but one. */
  isMasked: boolean;
}

export async function readWords(player: Player, seconds: number): Promise<WordBlock[]> {
  const blocks = [...blocksOfText()].slice(0, mostBlocks);
  const seen = new Map(blocks.map((block) => [block, [] as Look[]]));
  const masks = new Map(blocks.map((block) => [block, masksOf(block)]));
  const step = Math.max(shortestStep, seconds / looks);
  for (let at = 0; at < seconds; at += step) {
    await player.renderSeek(at);
    for (const [block, found] of seen) {
      const box = isShown(block) && boxOf(block);
      if (box && box.width > 0)
        found.push({ at, box, isInside: touchesFrame(box), isMasked: isMasked(box, masks.get(block)!) });
    }
  }

  const read: WordBlock[] = [];
  for (const [index, block] of blocks.entries()) {
    const all = seen.get(block)!;
    const open = all.filter((look) => !look.isMasked);
    const found = open.length > 0 ? open : all;
    if (!found.length) continue;
    const still = stillTimes(found, step);
    await player.renderSeek((still[0].from + still[0].to) / 2);
    block.setAttribute('data-vna-words', String(index));
    read.push({
      text: ((block as Partial<HTMLElement>).innerText ?? block.textContent ?? '').replaceAll(/\s+/g, ' ').trim(),
      place: placeOf(block),
      still,
      shownSeconds: found.filter(({ isInside }) => isInside).length * step,
      letterHeight: letterHeightOf(block),
      isCaption: block.closest(`[${names.trackKind}="captions"], .caption-group`) !== null,
    });
  }
  return read;
}

/** Where words are at a moment, and whether others may run into them. */
export interface WordPlaces {
  words: Word[];
  meetsOthers: boolean;
}

/** Of these blocks, by their place in the list. */
export function wordPlaces(wanted: readonly number[]): WordPlaces[] {
  const shown = [...document.querySelectorAll('[data-vna-words]')].filter(isShown);
  const wordsIn = new Map(shown.map((block) => [block.getAttribute('data-vna-words'), wordsOf(block)]));
  return wanted.map((index) => {
    const words = wordsIn.get(String(index)) ?? [];
    const others = [...wordsIn].flatMap(([name, all]) => (name === String(index) ? [] : all));
    return { words, meetsOthers: others.some((other) => words.some((word) => meet(word, other))) };
  });
}

const meet = (one: Box, other: Box) =>
  one.left < other.left + other.width &&
  other.left < one.left + one.width &&
  one.top < other.top + other.height &&
  other.top < one.top + one.height;

/** Takes the ink away and leaves all else, so that two pictures tell how much of it can be seen. `only`: of one block. */
export function showInk(isShown: boolean, only?: number): void {
  document.getElementById(hiding)?.remove();
  if (isShown) return;
  const inked = only === undefined ? '[data-vna-words]' : `[data-vna-words="${only}"]`;
  const sheet = document.createElement('style');
  sheet.id = hiding;
  sheet.textContent = `${inked}, ${inked} * { -webkit-text-fill-color: transparent !important; -webkit-text-stroke-color: transparent !important; text-shadow: none !important; text-decoration-color: transparent !important; }
text${inked}, ${inked} tspan { fill: transparent !important; stroke: transparent !important; }`;
  document.head.append(sheet);
}

function blocksOfText(): Set<Element> {
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  const blocks = new Set<Element>();
  while (walker.nextNode()) {
    const parent = walker.currentNode.parentElement;
    if (!/[\p{L}\p{N}]/u.test(walker.currentNode.nodeValue ?? '') || !parent || parent.closest(passedOver)) continue;
    blocks.add(readTogether(parent));
  }
  return blocks;
}

/** Words and letters that a script moves one by one are parts of a line all the same. */
function readTogether(element: Element): Element {
  const line = element.closest('text');
  if (line) return line;
  let block = element;
  while (
    block.parentElement &&
    block.parentElement !== document.body &&
    getComputedStyle(block).display.startsWith('inline')
  )
    block = block.parentElement;
  return block;
}

function isShown(element: Element): boolean {
  if (!element.checkVisibility({ visibilityProperty: true })) return false;
  let opacity = 1;
  for (let above: Element | null = element; above; above = above.parentElement)
    opacity *= Number(getComputedStyle(above).opacity);
  return opacity > 0.5;
}

/** What cuts off its contents, but for the frame itself. */
function masksOf(block: Element): Element[] {
  const masks: Element[] = [];
  for (let above: Element | null = block; above && above !== document.body; above = above.parentElement)
    if (!above.hasAttribute(names.compositionId) && getComputedStyle(above).overflow !== 'visible') masks.push(above);
  return masks;
}

/** More than half of it in height or width, as of a figure that has rolled on. */
function isMasked(box: Box, masks: readonly Element[]): boolean {
  return masks.some((mask) => {
    const { bottom, left, right, top } = mask.getBoundingClientRect();
    const width = Math.min(right, box.left + box.width) - Math.max(left, box.left);
    const height = Math.min(bottom, box.top + box.height) - Math.max(top, box.top);
    return width < box.width / 2 || height < box.height / 2;
  });
}

function rangeOf(node: Node, from?: number, to?: number): Range {
  const range = document.createRange();
  if (from === undefined || to === undefined) range.selectNodeContents(node);
  else {
    range.setStart(node, from);
    range.setEnd(node, to);
  }
  return range;
}

function boxOf(block: Element): Box {
  const { height, left, top, width } = rangeOf(block).getBoundingClientRect();
  return { height, left, top, width };
}

const touchesFrame = ({ height, left, top, width }: Box) =>
  left < innerWidth && top < innerHeight && left + width > 0 && top + height > 0;

/** A slow push towards it counts as standing still. */
function stillTimes(found: Look[], step: number): WordBlock['still'] {
  const runs: Look[][] = [];
  for (const look of found) {
    const last = runs.at(-1)?.at(-1);
    const moved = last ? Math.hypot(look.box.left - last.box.left, look.box.top - last.box.top) : 0;
    if (last && look.at - last.at < step * 1.5 && moved < innerWidth * 0.06 * step) runs.at(-1)!.push(look);
    else runs.push([look]);
  }
  // Words that never rest are looked at where they are in the frame.
  const rank = (run: Look[]) => run.length + (run.some(({ isInside }) => isInside) ? found.length : 0);
  const [longest, ...others] = runs
    .toSorted((a, b) => rank(b) - rank(a))
    .map((run) => ({ from: run[0]!.at, to: run.at(-1)!.at }));
  const { from, to } = longest!;
  const middle = (from + to) / 2;
  const isLong = to - from > longStretch;
  const more = [
    ...(to - from > arrival ? [{ from, to: from + arrival }] : []),
    ...(isLong ? [{ from, to: middle }] : []),
    ...others.filter((other) => other.to - other.from > shortStretch),
  ];
  return [isLong ? { from: middle, to } : longest!, ...more.slice(0, mostStretches - 1)];
}

function wordsOf(block: Element): Word[] {
  const walker = document.createTreeWalker(block, NodeFilter.SHOW_TEXT);
  const words: Word[] = [];
  while (walker.nextNode() && words.length < mostWords) {
    const node = walker.currentNode;
    // Where each letter is an element, a word's first letter speaks for it.
    for (const { 0: text, index } of (node.nodeValue ?? '').matchAll(/\S+/g)) {
      const { height, left, top, width } = rangeOf(node, index, index + text.length).getBoundingClientRect();
      if (width > 0) words.push({ text, height, left, top, width });
    }
  }
  return words;
}

function letterHeightOf(block: Element): number {
  const size = Number.parseFloat(getComputedStyle(block).fontSize);
  const own = block instanceof HTMLElement ? block.offsetWidth : 0;
  const turned = block.getBoundingClientRect();
  return own > 0 && turned.width > 0 && turned.height < turned.width * 4 ? size * (turned.width / own) : size;
}

function placeOf(block: Element): string {
  const named = block.closest(`[id], [${names.label}]`);
  const id = named && authoredId(named);
  return id ? `#${id}` : (named?.getAttribute(names.label) ?? block.localName);
}
