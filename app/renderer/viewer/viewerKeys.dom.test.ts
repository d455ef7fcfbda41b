/*
 * Puts a piece of markup in the document, sends a keydown to its element `at`, and compares the
 * answer of `isViewersKey` with the row's.
 */
import { expect, test } from 'vitest';
import { isViewersKey } from './viewerKeys.ts';

test.each([
  ['<div id=at>', 'ArrowLeft', true],
  ['<button id=at>', 'ArrowLeft', true],
  ['<button id=at>', ' ', false],
  ['<a id=at href="#">', 'Enter', false],
  ['<div id=at role=slider>', 'ArrowLeft', false],
  ['<div id=at role=slider>', 'z', true],
  ['<input id=at>', 'z', false],
  ['<div contenteditable=true><b id=at>', 'ArrowLeft', false],
  ['<div role=menu><i id=at>', 'ArrowRight', false],
])('%s: %s', (html, key, isViewers) => {
  document.body.innerHTML = html;
  const event = new KeyboardEvent('keydown', { key });
  // Dispatched before the check: until then the event has no target, and `isViewersKey` would
  // judge the body instead.
  document.querySelector('#at')!.dispatchEvent(event);
  expect(isViewersKey(event)).toBe(isViewers);
});
