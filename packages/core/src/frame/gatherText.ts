import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';

interface Gathered {
  words: string;
  /** The node holds nothing but text. */
  text: boolean;
}

/** They say nothing, and are in nobody's way. */
const SKIPPED = /^(?:script|style|template|noscript|title|link|meta|wbr)$/;
const NEVER_TEXT = `img, picture, video, audio, canvas, svg, iframe, object, embed, input, textarea, select, hr, table, [${names.compositionId}], [${names.compositionSrc}]`;
const BLOCK =
  /^(?:address|article|aside|blockquote|div|dd|dl|dt|figcaption|figure|footer|h[1-6]|header|li|main|ol|p|pre|section|ul)$/;

/** The words of an element as a person reads them: a line break is one, and blocks stand apart. */
function gatherText(node: Node): Gathered {
  if (node.nodeType === Node.TEXT_NODE) return { words: (node.nodeValue ?? '').replaceAll(/\s+/g, ' '), text: true };
  if (!(node instanceof Element)) return { words: '', text: true };
  const { localName } = node;
  if (localName === 'br') return { words: '\n', text: true };
  if (SKIPPED.test(localName)) return { words: '', text: true };
  const children = [...node.childNodes].map((child) => ({ child, ...gatherText(child) }));
  // An element without words is drawn for its looks: a line, a dot, a picture's frame.
  const isWords = ({ child, words, text }: (typeof children)[number]) =>
    !(child instanceof Element) ||
    SKIPPED.test(child.localName) ||
    child.localName === 'br' ||
    (text && /\S/.test(words));
  const words = children.map((child) => child.words).join('');
  return {
    words: BLOCK.test(localName) ? ` ${words} ` : words,
    text: !node.matches(NEVER_TEXT) && children.every(isWords),
  };
}

/** What a title or a line of text says; null for an element that shows anything else. */
export function plainTextOf(element: Element): string | null {
  // Most scenes are known by their pictures, without reading all that lies in them.
  if (element.matches(NEVER_TEXT) || element.querySelector(NEVER_TEXT)) return null;
  const { words, text } = gatherText(element);
  const lines = words.split('\n').map((line) => line.replaceAll(/\s+/g, ' ').trim());
  return text ? lines.join('\n').trim() || null : null;
}
