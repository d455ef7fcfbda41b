/*
 * Checks how readTextFields divides an element's words into fields, comparing each as its label
 * and value, in order. The cases cover an element with words of its own, one made of parts, and
 * one that mixes both.
 */
import type { ElementDescription } from '@vantora/studio-contracts/preview/requests.ts';
import { expect, test } from 'vitest';
import { readTextFields } from './textFields.ts';

/**
 * The tag doubles as the handle, so two parts of one tag could not be told apart in a case.
 * `truncated` is left out and reads as not cut short.
 */
const describe = (tag: string, text: string, children: ElementDescription['children'] = [{ text }]) =>
  ({ handle: tag, tag, text, children, attributes: [['style', 'color: red']] }) as unknown as ElementDescription;

const bold = describe('b', 'light');
// In the case with broken lines the element's text lacks the break, so the expected value can only
// come from its children.
test.each([
  { why: 'its own words', element: describe('h1', 'Boat'), inside: [], fields: ['Heading: Boat'] },
  {
    why: 'lines that are broken by hand',
    element: describe('h2', 'Alwaysa light on', [{ text: '\n  Always' }, { handle: 'br' }, { text: 'a light\n  on' }]),
    inside: [describe('br', '')],
    fields: ['Heading: Always\na light on'],
  },
  {
    why: 'a picture beside nothing',
    element: describe('div', '', [{ handle: 'img' }]),
    inside: [describe('img', '')],
    fields: [],
  },
  {
    why: 'words around a part of them, in their order',
    element: describe('p', 'a light on', [{ text: 'a ' }, { handle: 'b' }, { text: ' on' }]),
    inside: [bold],
    fields: ['Text 1: a ', 'Text 2: light', 'Text 3:  on'],
  },
  {
    why: 'parts alone',
    element: describe('div', '6:40 first', [{ text: '\n' }, { handle: 'b' }, { handle: 'p' }]),
    inside: [describe('b', '6:40'), describe('p', 'first')],
    fields: ['Text 1: 6:40', 'Paragraph 2: first'],
  },
])('texts of an element: $why', ({ element, inside, fields }) => {
  expect(readTextFields(element, inside, () => ({})).map(({ label, value }) => `${label}: ${value}`)).toEqual(fields);
});
