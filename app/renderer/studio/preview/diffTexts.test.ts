/*
 * Gives pairs of page texts to diffTexts and checks what it would change in the running film,
 * where null means that the page must load anew. The helpers build one small page, so that a case
 * differs from it only in what it is about. The table looks at elements, the tests after it at
 * style sheets and scripts.
 */
import { expect, test } from 'vitest';
import { diffTexts } from './diffTexts.ts';

const page = (inside: string, script = 'const tl = gsap.timeline(); tl.to("#a", { x: 1 }, 0);') =>
  `<html><body><div id="film" data-vna-id="film">${inside}</div><script>${script}</script></body></html>`;
const title = (attributes = '', words = 'One') =>
  `<h1 data-vna-id="t"${attributes}>${words}</h1><p data-vna-id="p">Two</p>`;
/**
 * The cases spread this and override parts of it. An `html`, `gone` or `come` that a case does not
 * name makes the comparison fail.
 */
const change = { vnaId: 't', styles: [], attributes: [] };

// Order counts in the expected lists: new and changed styles stand before removed ones, and a
// child's change before that of its parent. A template goes by the id inside it, hence `before:
// 't'` for the second video.
test.each([
  {
    why: 'a new time is one attribute',
    after: page(title(' data-start="2"')),
    elements: [{ ...change, attributes: [['data-start', '2']] }],
  },
  {
    why: 'styles go one by one, for an animation writes beside them',
    before: page(title(' style="color: red; left: 4px"')),
    after: page(title(' style="left: 4px; top: 1px"')),
    elements: [
      {
        ...change,
        styles: [
          ['top', '1px'],
          ['color', null],
        ],
      },
    ],
  },
  {
    why: 'retyped words come with their markup',
    after: page(title('', 'One <b>more</b>')),
    elements: [{ ...change, html: 'One <b>more</b>' }],
  },
  {
    why: 'ids that the app has written down are no change',
    before: page('<i>x</i>'),
    after: page('<i data-vna-id="i">x</i>'),
    elements: [],
  },
  {
    why: 'of a clip that is cut, the second piece comes; what a cut takes out goes into a template',
    before: page(`<video data-vna-id="v" src="a.mp4" data-duration="9"></video>${title()}`),
    after: page(
      '<video data-vna-id="v" src="a.mp4" data-duration="4"></video><video data-vna-id="w" src="a.mp4"></video>' +
        '<template data-words-cut=""><h1 data-vna-id="t">One</h1></template><p data-vna-id="p">Two</p>',
    ),
    elements: [
      { ...change, vnaId: 'v', attributes: [['data-duration', '4']] },
      {
        ...change,
        vnaId: 'film',
        gone: ['t'],
        come: [
          { html: '<video data-vna-id="w" src="a.mp4"></video>', before: 't' },
          { html: '<template data-words-cut=""><h1 data-vna-id="t">One</h1></template>', before: 'p' },
        ],
      },
    ],
  },
  {
    why: 'how a recording is played that the page has not had, it is told as it loads',
    after: page(`${title()}<video data-vna-id="v" src="new.mp4"></video>`),
    elements: null,
  },
  { why: 'another element needs the page anew', after: page(`${title()}<p>Three</p>`), elements: null },
  {
    why: 'so does another order',
    after: page('<p data-vna-id="p">Two</p><h1 data-vna-id="t">One</h1>'),
    elements: null,
  },
])('$why', ({ before = page(title()), after, elements }) => {
  // An empty list means that nothing is to change, which is not the same as null.
  expect(diffTexts(before, after)?.elements ?? null).toEqual(elements);
});

test('a rule that now holds for both pieces of a clip is shown in place, any other needs the page anew', () => {
  const styled = (css: string) => page(title()).replace('<body>', `<style>${css}</style><body>`);
  const before = styled('p { top: 0 } #a > b { left: 0 }');
  // For the comparison, `:is(#a, #a-2)` is cut down to its first id, so both selectors read `#a >
  // b`.
  expect(diffTexts(before, styled('p { top: 0 } :is(#a, #a-2) > b { left: 0 }'))?.selectors).toEqual([
    ['#a > b', ':is(#a, #a-2) > b'],
  ]);
  // Here the part that differs is a declaration, not a selector.
  expect(diffTexts(before, styled('p { top: 1px } #a > b { left: 0 }'))).toBeNull();
});

test('a changed timeline script is told with what it was; any other script needs the page anew', () => {
  const [before, after] = [page(title()), page(title(), 'const tl = gsap.timeline(); tl.to("#a", { x: 1 }, 2);')];
  expect(diffTexts(before, after)?.script?.after).toContain(', 2)');
  expect(diffTexts(`${before}<script>one()</script>`, `${before}<script>two()</script>`)).toBeNull();
  const reading = (rows: string) => page(`${title()}<script type="application/json">${rows}</script>`);
  // The timeline script is the same in both texts; it runs anew because the data it may read has
  // changed.
  expect(diffTexts(reading('[1]'), reading('[1, 2]'))?.script).toMatchObject({ data: '[1, 2]' });
  const asModule = (html: string) => html.replace('<script>', '<script type="module">');
  // The same change of a tween as above, but a module runs only as its page loads.
  expect(diffTexts(asModule(before), asModule(after))).toBeNull();
});
