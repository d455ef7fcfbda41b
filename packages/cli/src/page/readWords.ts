/** Where the film's words stand once they have arrived, and for how long: what a check needs to know of them. */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';

interface Box {
  left: number;
  top: number;
  width: number;
  height: number;
}

/** A headline, a line, a label: words that are read together. Lengths are pixels of the frame. */
export interface WordBlock {
  text: string;
  /** How the page knows it: "#title", else its label or the name of its tag. */
  place: string;
  /** Seconds at which it stands still, and can be read. */
  still: { from: number; to: number };
  /** For how long any of it is in the frame. */
  shownSeconds: number;
  /** Each of its words, at the middle of that time. */
  words: ({ text: string } & Box)[];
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
const hiding = 'data-vna-unseen';

interface Look {
  at: number;
  box: Box;
  isInside: boolean;
}

export async function readWords(player: Player, seconds: number): Promise<WordBlock[]> {
  const blocks = [...blocksOfText()].slice(0, mostBlocks);
  const seen = new Map(blocks.map((block) => [block, [] as Look[]]));
  const step = Math.max(shortestStep, seconds / looks);
  for (let at = 0; at < seconds; at += step) {
    await player.renderSeek(at);
    for (const [block, found] of seen) {
      const box = isShown(block) && boxOf(block);
      if (box && box.width > 0) found.push({ at, box, isInside: touchesFrame(box) });
    }
  }

  const read: WordBlock[] = [];
  for (const [index, block] of blocks.entries()) {
    const found = seen.get(block)!;
    if (!found.length) continue;
    const still = longestStill(found, step);
    await player.renderSeek((still.from + still.to) / 2);
    block.setAttribute('data-vna-words', String(index));
    read.push({
      text: (block.textContent ?? '').replaceAll(/\s+/g, ' ').trim(),
      place: placeOf(block),
      still,
      shownSeconds: found.filter(({ isInside }) => isInside).length * step,
      words: wordsOf(block),
      letterHeight: letterHeightOf(block),
      isCaption: block.closest(`[${names.trackKind}="captions"], .caption-group`) !== null,
    });
  }
  return read;
}

/** Takes the ink away and leaves all else, so that two pictures tell how much of it can be seen. */
export function showInk(isShown: boolean): void {
  document.getElementById(hiding)?.remove();
  if (isShown) return;
  const sheet = document.createElement('style');
  sheet.id = hiding;
  sheet.textContent = `[data-vna-words], [data-vna-words] * { -webkit-text-fill-color: transparent !important; -webkit-text-stroke-color: transparent !important; text-shadow: none !important; text-decoration-color: transparent !important; }
text[data-vna-words], [data-vna-words] tspan { fill: transparent !important; stroke: transparent !important; }`;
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
function longestStill(found: Look[], step: number): WordBlock['still'] {
  const runs: Look[][] = [];
  for (const look of found) {
    const last = runs.at(-1)?.at(-1);
    const moved = last ? Math.hypot(look.box.left - last.box.left, look.box.top - last.box.top) : 0;
    if (last && look.at - last.at < step * 1.5 && moved < innerWidth * 0.06 * step) runs.at(-1)!.push(look);
    else runs.push([look]);
  }
  // Words that never rest are looked at where they are in the frame.
  const rank = (run: Look[]) => run.length + (run.some(({ isInside }) => isInside) ? found.length : 0);
  const longest = runs.toSorted((a, b) => rank(b) - rank(a))[0]!;
  return { from: longest[0]!.at, to: longest.at(-1)!.at };
}

function wordsOf(block: Element): WordBlock['words'] {
  const walker = document.createTreeWalker(block, NodeFilter.SHOW_TEXT);
  const words: WordBlock['words'] = [];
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
  return named?.id ? `#${named.id}` : (named?.getAttribute(names.label) ?? block.localName);
}
