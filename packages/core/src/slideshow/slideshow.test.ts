/*
 * Checks the way of a slideshow from manifest to page and back, and the windows that its slides
 * get. Resolving is tested with expected messages beside expected times, because faults are
 * returned there and not thrown. Reading and writing do throw, so those tests look for part of the
 * message.
 */
import { expect, test } from 'vitest';
import { resolveSlideshow } from './resolveSlideshow.ts';
import { buildSlideshowIsland, parseSlideshowManifest, writeSlideshow, type Slide } from './slideshowManifest.ts';

const scenes = [{ id: 'a', start: 4, duration: 3 }];
/**
 * A time that is not given is left out altogether, as in JSON, which has no `undefined`.
 */
const times = (startTime?: number, endTime?: number, sceneId = 'a') =>
  ({
    sceneId,
    ...(startTime === undefined ? {} : { startTime }),
    ...(endTime === undefined ? {} : { endTime }),
  }) as Slide;

// Each row holds slides, their windows and the errors. Scene "b" is unknown, but its slides bring
// both times and so raise no error. The last two rows give the later slide first: windows keep
// that order, while the overlap message names the earlier slide first.
test.each<[Slide[], [number, number][], string[]]>([
  [[times()], [[4, 7]], []],
  [[times(5)], [[5, 7]], []],
  [[times(5, 5)], [[5, 5]], ['slide "a" has endTime (5) <= startTime (5)']],
  [[times(undefined, undefined, 'x')], [[0, 0]], ['slide references unresolved sceneId "x"']],
  [[times(2, undefined, 'x')], [[2, 2]], ['slide "x" has no endTime, and no scene to take it from']],
  [
    [times(5, 8, 'b'), times(0, 5)],
    [
      [5, 8],
      [0, 5],
    ],
    [],
  ],
  [
    [times(4, 8, 'b'), times(0, 5)],
    [
      [4, 8],
      [0, 5],
    ],
    ['main-line slides "a" and "b" overlap'],
  ],
])('slides %j are shown at %j', (slides, windows, errors) => {
  const result = resolveSlideshow({ slides }, scenes);
  expect(result.resolved.slides.map(({ start, end }) => [start, end])).toEqual(windows);
  expect(result.errors).toEqual(errors);
});

// The hotspot to "more" raises no error, because the second definition, which has a slide,
// replaced the empty one.
test('hotspots lead to the last sequence of that name, and somewhere', () => {
  const hotspots = ['more', 'empty', 'gone'].map((target) => ({ id: target, target }));
  const sequence = (id: string, slides: Slide[]) => ({ id, label: id, slides });
  const { resolved, errors } = resolveSlideshow(
    {
      slides: [{ ...times(0, 9), fragments: [3, 1, 3], hotspots }],
      slideSequences: [sequence('more', []), sequence('more', [times()]), sequence('empty', [])],
    },
    scenes,
  );
  expect(resolved.slides[0]!.fragments).toEqual([1, 3]);
  expect(errors).toEqual([
    'duplicate slideSequence id "more": only the last definition is kept',
    'hotspot "empty" targets empty sequence "empty"',
    'hotspot "gone" targets unknown sequence "gone"',
  ]);
});

// The `</script>` in the notes would end the element early if its `<` were not written as an
// escape, which `JSON.parse` turns back. `theme` is unknown to the types and must still survive.
test('a manifest survives its page, and a broken one is told', () => {
  const manifest = { slides: [{ sceneId: 'a', notes: 'ends in </script>' }], theme: 'own' };
  expect(parseSlideshowManifest(`<body>${buildSlideshowIsland(manifest)}</body>`)).toEqual(manifest);
  expect(parseSlideshowManifest('<body></body>')).toBeNull();
  expect(() => parseSlideshowManifest('{"slides":')).toThrow('not valid JSON');
  expect(() => parseSlideshowManifest('{"slides":[{}]}')).toThrow('slides[0] is not a slide');
});

const island = (sceneId: string) => buildSlideshowIsland({ slides: [{ sceneId }] });

test.each([
  ['before the last end of the body', '<p></body></p></body>', `<p></body></p>${island('new')}\n</body>`],
  ['in place of all others', `${island('a')}\n<body>\n${island('b')}\n</BODY>`, `<body>\n${island('new')}\n</BODY>`],
  ['at the end of a page without one', '<p>', `<p>\n${island('new')}`],
])('slides are written %s, and once more they change nothing', (_where, page, written) => {
  // The second writing takes out the element together with the line break after it, then puts both
  // back. At the end of a page without a body, the line break before the element remains and is
  // not doubled.
  const again = (html: string) => writeSlideshow(html, { slides: [{ sceneId: 'new' }] });
  expect(again(page)).toBe(written);
  expect(again(written)).toBe(written);
});

// `JSON.stringify` turns NaN into null, which is neither absent nor a finite number, so reading
// the element back fails before the page is touched.
test('slides that could not be read again are not written', () => {
  const broken = { slides: [{ sceneId: 'a', startTime: NaN }] };
  expect(() => writeSlideshow('<body></body>', broken)).toThrow('refusing to persist invalid slideshow manifest');
});
