/*
 * Times the check of one large generated page beside merely reading it, so the gap between the two
 * is roughly the cost of the rules.
 */
import { readPage } from '@vantora/core/lint/context.ts';
import { lintComposition } from '@vantora/core/lint/lintComposition.ts';
import { timed, type Measure } from '../figure.ts';

const ELEMENTS = 10_000;

export const measure: Measure = async () => {
  // Lines start 5 ms apart and last 2 s, so about 400 overlap at once. The last runs from 49.995
  // to 51.995, inside the page's 60 s.
  const elements = Array.from(
    { length: ELEMENTS },
    (_, at) =>
      `<p id="line-${at}" class="line" data-start="${at / 200}" data-duration="2" data-track-index="${at % 9}">Line ${at}</p>`,
  );
  const page = `<!doctype html><style>.line { position: absolute }</style>
<div data-composition-id="main" data-width="1920" data-height="1080" data-duration="60">${elements.join('\n')}</div>
<script>window.__timelines = { main: gsap.timeline({ paused: true }) };</script>`;
  const reference = await timed(3, () => readPage(page, {}));
  const value = await timed(3, () => lintComposition(page));
  const what = `Check a page of ${ELEMENTS.toLocaleString('en')} elements`;
  return [{ what, unit: 'ms', value, reference, beside: 'reading the page alone' }];
};
