import type { Geometry } from './geometry.ts';
import type { Answers } from './reading.ts';

/** Where each word of the captions stands: the n-th group of the page is the n-th that was asked for. */
export function captionRequests({ page, geometry }: { page: Document; geometry: Geometry }) {
  return {
    'caption-words'({ words }) {
      const groups = [...page.querySelectorAll<HTMLElement>('.caption-group')];
      const boxes = words.flatMap((count, group) => {
        const element = groups[group];
        if (!element || !isSeen(element)) return [];
        return wordsOf(element)
          .slice(0, count)
          .map((word, index) => ({ group, word: index, rect: geometry.boxOf(word) }));
      });
      return { boxes };
    },
  } satisfies Partial<Answers>;
}

function isSeen(group: HTMLElement): boolean {
  const { opacity, visibility, display } = getComputedStyle(group);
  return Number(opacity) > 0.01 && visibility !== 'hidden' && display !== 'none';
}

function wordsOf(group: HTMLElement): Element[] {
  const spans = () => [...group.children].filter((child) => child.localName === 'span');
  if (spans().length === 0 && group.textContent.trim()) splitIntoWords(group);
  return spans().map((span) =>
    (span as HTMLElement).dataset.captionWrapper === 'true' ? (span.querySelector('span') ?? span) : span,
  );
}

function splitIntoWords(group: HTMLElement) {
  const text = [...group.childNodes].find((node) => node.nodeType === Node.TEXT_NODE && node.nodeValue?.trim());
  if (!text) return;
  const pieces = (text.nodeValue ?? '').split(/(\s+)/).filter(Boolean);
  const nodes = pieces.map((piece) =>
    piece.trim() ? Object.assign(group.ownerDocument.createElement('span'), { textContent: piece }) : piece,
  );
  (text as Text).replaceWith(...nodes);
}
