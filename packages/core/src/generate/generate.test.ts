/*
 * Checks motion on its way from keyframes to a page and back, parsing written scripts again
 * instead of comparing their text. The keyframe conversions and the serializer are first tried
 * alone; the last test builds a whole page and reads its tweens, zoom and validity from the HTML.
 * The keyframe list is shared by the first and the last test, so a change to it shifts what both
 * expect.
 */
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { expect, test } from 'vitest';
import { validateCompositionHtml } from '../facts/stagePage.ts';
import { parseGsapScriptAcorn } from '../gsap/parseScript.ts';
import {
  getAnimationsForElementId,
  gsapAnimationsToKeyframes,
  keyframesToGsapAnimations,
  rebaseKeyframes,
  type ElementKeyframe,
} from './elementKeyframes.ts';
import { generateVantoraHtml } from './generatePage.ts';
import { serializeGsapAnimations } from './serializeTweens.ts';
import { readStageZoomKeyframes, type StageFilm } from './stageModel.ts';

/**
 * Out of time order on purpose of the sort: the one at 0 has to become the set, though it is
 * listed second.
 */
const keyframes: ElementKeyframe[] = [
  { id: 'b', time: 2, properties: { x: 30, scale: 2 }, ease: 'none' },
  { id: 'a', time: 0, properties: { x: 0 } },
];

test('keyframes count from their element, tweens from the film', () => {
  const tweens = keyframesToGsapAnimations('logo', keyframes, 1, { x: 100, scale: 0.5 });
  expect(tweens).toMatchObject([
    { method: 'set', position: 1, properties: { x: 100 } },
    { method: 'to', position: 1, duration: 2, ease: 'none', properties: { x: 130, scale: 1 } },
  ]);
  // The set says no more than the base and is dropped. The other comes back at time 0, not 2, as
  // its tween begins at 1 and so does the element; 130 - 100 gives 30, and 1 / 0.5 gives 2.
  expect(gsapAnimationsToKeyframes(tweens, 1, { baseX: 100, baseScale: 0.5, skipBaseSet: true })).toEqual([
    { ...keyframes[0], time: 0 },
  ]);
});

// 100 meets the element's own x, so the list counts as absolute; 40 does not and is kept.
test.each([
  [100, 0],
  [40, 40],
])('a first keyframe at x = %d of an element at 100 lies %d from it', (x, relative) => {
  expect(rebaseKeyframes([{ id: 'a', time: 0, properties: { x } }], { x: 100 })[0]!.properties).toEqual({
    x: relative,
  });
});

test('tweens are written in the order of their starts, and read back the same', () => {
  const read = (script: string) => parseGsapScriptAcorn(script).animations;
  const lines = [
    'tl.fromTo("#a", { x: 0 }, { x: 5, duration: 1, ease: "none", repeat: 2 }, 0);',
    'tl.to("#b", { keyframes: { "0%": { x: 0 }, "100%": { x: 9 } }, duration: 2 }, 1);',
  ];
  const script = (statements: string[]) => `const tl = gsap.timeline();\n${statements.join('\n')}`;
  const written = serializeGsapAnimations(read(script(lines.toReversed())), 'tl', { includeMediaSync: true });
  expect(read(written)).toEqual(read(script(lines)));
});

test('a generated page is a valid one, and tells its motion and its zoom again', () => {
  const film: StageFilm = {
    compositionId: 'main',
    resolution: 'landscape',
    elements: [{ id: 'title', type: 'text', startTime: 1, duration: 3, content: 'Hi<script>bad()</script>' }],
    keyframes: { title: keyframes },
    zoomKeyframes: [{ id: 'z', time: 0, zoom: { scale: 2, focusX: 100, focusY: 100 } }],
    customCss: '</style><script>bad()</script>',
  };
  const html = generateVantoraHtml(film);
  const page = new HtmlDocument(html);
  const { animations } = parseGsapScriptAcorn(page.querySelector('body > script')!.textContent);
  expect(validateCompositionHtml(html)).toMatchObject({ errors: [], warnings: [] });
  expect(readStageZoomKeyframes(page)).toEqual(film.zoomKeyframes);
  // Hidden at 0, visible at 1, hidden at 4, then the two keyframes. The keyframe at 0 has an x, so
  // no resting place is set.
  expect(
    getAnimationsForElementId(animations, 'title')
      .map(({ method }) => method)
      .join(),
  ).toBe('set,set,set,set,to');
  expect(getAnimationsForElementId(animations, 'stage-zoom-container')[0]!.properties).toEqual({
    scale: 2,
    x: 760,
    y: 340,
  });
});
