/*
 * Pins how the host's shader options get into a film, as query parameters of its address or as a
 * script in its page's text.
 */
import { expect, test } from 'vitest';
import { addressWithOptions, pageWithOptions } from './filmSource.ts';

/**
 * `composition` counts as no choice, so neither form mentions it.
 */
const none = { scale: null, loading: 'composition' };
const script = '<script data-vantora-player-shader-options>window.__VNA_SHADER_CAPTURE_SCALE="2";</script>';

// Foreign parameters and the fragment stay, while old option values go even when nothing replaces
// them.
test.each([
  [
    '/a?x=1&vna-shader-loading=old#f',
    { scale: '0.5', loading: 'a b' },
    '/a?x=1&vna-shader-capture-scale=0.5&vna-shader-loading=a%20b#f',
  ],
  ['/a?vna-shader-capture-scale=2', none, '/a'],
])('the address %s carries the options of its host alone', (address, options, made) => {
  expect(addressWithOptions(address, options)).toBe(made);
});

// `<header>` must not pass for `<head>`; without a head the script follows `<html>`, and without
// either it comes first.
test.each([
  ['<html lang="en"><HEAD id="h"><title>', `<html lang="en"><HEAD id="h">${script}<title>`],
  ['<html><header>', `<html>${script}<header>`],
  ['<p>', `${script}<p>`],
])('options come before all scripts of %s', (html, made) => {
  expect(pageWithOptions(html, { ...none, scale: '2' }, null)).toBe(made);
  // With nothing chosen and no runtime the text stays untouched.
  expect(pageWithOptions(html, none, null)).toBe(html);
});
