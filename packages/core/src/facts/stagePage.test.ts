/*
 * Checks whether a scene can be mounted, and what is read from pages in the stage form: their
 * metadata, their faults and the preset they are laid out for. Reading and validating are tested
 * on the same pages, since they treat a bad duration differently.
 */
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { expect, test } from 'vitest';
import {
  documentResolutionOf,
  extractCompositionMetadata,
  stageResolutionOf,
  validateCompositionHtml,
} from './stagePage.ts';
import { checkSubCompositionUsability } from './subCompositionUsability.ts';

// The reason is undefined where the page can be mounted. In the last row the template holds no
// root, but one stands outside it.
test.each([
  [' \n', 'empty'],
  ['<template> </template>', 'no-content'],
  ['<p>hello</p>', 'no-composition-root'],
  ['<template><b></b></template><p data-composition-id="a"></p>', undefined],
])('whether %j can be mounted', (text, reason) => {
  const usable = checkSubCompositionUsability(text);
  expect(usable.ok ? undefined : usable.reason).toBe(reason);
});

/**
 * The id on the html element and the stage element are always there, so a row sees only the
 * messages that its own duration and body cause.
 */
const page = (duration: string, body: string) =>
  `<html data-composition-id="a" data-composition-duration="${duration}"><body><div id="stage">${body}</div></body></html>`;

// "12s" is read as 12 and passes. 0 is read as no duration, while -3 is handed on as it is, and
// both are errors. Two scripts are accepted and the third brings the warning. The words in the
// last row are plain text, which counts as well.
test.each([
  [page('12s', ''), 12, []],
  [
    page('0', '<script></script><script></script>'),
    null,
    ['data-composition-duration must be a positive finite number'],
  ],
  [
    page('-3', '<script></script>'.repeat(3)),
    -3,
    [
      'data-composition-duration must be a positive finite number',
      'Multiple script tags detected - only GSAP CDN and main script expected',
    ],
  ],
  [
    page('9', 'write onclick = and JavaScript :'),
    9,
    ['Inline event handlers (onclick, onload, etc.) not allowed', 'javascript: URLs not allowed'],
  ],
])('a page in the stage form: %j', (html, seconds, said) => {
  const { errors, warnings } = validateCompositionHtml(html);
  expect(extractCompositionMetadata(html).compositionDuration).toBe(seconds);
  expect([...errors, ...warnings]).toEqual(said);
});

test('what a page declares comes first, then what the root in its template does', () => {
  const declares = (id: string, value: number) =>
    `data-composition-variables='[{"id":"${id}","type":"number","label":"L","default":${value}}]'`;
  const root = `<div data-composition-id="b" ${declares('two', 2)}></div>`;
  // The root is found both directly in the body and inside a template, with the same order of
  // variables.
  for (const body of [root, `<template>${root}</template>`]) {
    const html = `<html data-composition-id="a" ${declares('one', 1)}><body>${body}</body></html>`;
    expect(extractCompositionMetadata(html).variables.map(({ id }) => id)).toEqual(['one', 'two']);
  }
});

test('a page is laid out for the preset of its size', () => {
  const stage = (style: string, css = '') =>
    stageResolutionOf(new HtmlDocument(`<div id="stage" style="${style}"></div>`), css);
  expect(stage('width: 1920px; height: 1080px')).toBe('landscape');
  // The inline style gives no height, so the stylesheet decides, and there the height may come
  // before the width.
  expect(stage('width: 100%', 'body #stage { height: 2160px; width: 2160px }')).toBe('square-4k');
  expect(stage('')).toBe('portrait');
  const named = (attributes: string) => documentResolutionOf(new HtmlDocument(`<html ${attributes}>`));
  expect(named('data-resolution="square" data-composition-width="9" data-composition-height="5"')).toBe('square');
  // "big" names no preset, so the size attributes are used, and the unit after 2160 is ignored.
  expect(named('data-resolution="big" data-composition-width="2160px" data-composition-height="3840"')).toBe(
    'portrait-4k',
  );
  expect(named('')).toBeNull();
});
