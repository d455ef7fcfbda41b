import { isVisible, type Geometry } from './geometry.ts';
import type { Answers } from './reading.ts';

/** Where each word of the captions stands that are shown now. */
export function captionRequests({ page, geometry }: { page: Document; geometry: Geometry }) {
  return {
    'caption-words'() {
      const lines = [...page.querySelectorAll('.caption-group:not([hidden])')].filter(isVisible);
      return { boxes: lines.flatMap((line) => wordsOf(line).map((word) => geometry.boxOf(word))) };
    },
  } satisfies Partial<Answers>;
}

/** A word may lie in another span that moves it. */
export const wordsOf = (line: Element): Element[] =>
  [...line.querySelectorAll(':scope > span')].map((span) =>
    (span as HTMLElement).dataset.captionWrapper === 'true' ? (span.querySelector('span') ?? span) : span,
  );
