/**
 * Finds letters without a shape by drawing each into a small canvas and comparing its pixels with
 * those of a code point that has none. Texts are first gathered by font family, so a letter is
 * drawn at most once for each. One canvas serves them all, cleared before every drawing.
 */
const NEVER_SEEN = new Set(['SCRIPT', 'STYLE', 'TEMPLATE', 'NOSCRIPT']);
/** Stands for no letter, and never will. */
const NO_LETTER = '\u{2FE0}';
const SIDE = 48;
const MOST = 40;

/** Letters of the page that no font has: in their place there is a box, or nothing. */
export function lostLetters(): string[] {
  const context = new OffscreenCanvas(SIDE, SIDE).getContext('2d', { willReadFrequently: true })!;
  const pictureOf = (letter: string) => {
    context.clearRect(0, 0, SIDE, SIDE);
    context.fillText(letter, 4, 36);
    return new Uint32Array(context.getImageData(0, 0, SIDE, SIDE).data.buffer).join();
  };
  const letters = new Map<string, Set<string>>();
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const { data, parentElement } = texts.currentNode as Text;
    const own = data.match(/[^\p{ASCII}\p{M}\p{C}\p{Z}]/gu);
    if (!own || !parentElement || NEVER_SEEN.has(parentElement.tagName)) continue;
    const { fontFamily } = getComputedStyle(parentElement);
    letters.set(fontFamily, new Set([...(letters.get(fontFamily) ?? []), ...own]));
  }
  const lost = new Set<string>();
  for (const [family, own] of letters) {
    context.font = `30px ${family}`;
    // Drawn anew for each family, after the font is set, since the box may look different in each.
    const box = pictureOf(NO_LETTER);
    for (const letter of own) if (lost.size < MOST && pictureOf(letter) === box) lost.add(letter);
  }
  return [...lost];
}
