/*
 * Checks which values fit the declared variables, by the messages a person would read, and how
 * declarations with badly written options are judged after being read from the attribute.
 */
import { expect, test } from 'vitest';
import { parseHtmlFragment } from '@vantora/parsers/html/document.ts';
import { formatVariableValidationIssue, validateVariables } from './variableIssues.ts';
import { readVariables, type CompositionVariable } from './variables.ts';

const declared: CompositionVariable[] = [
  { id: 'size', type: 'number', label: 'Size' },
  { id: 'logo', type: 'image', label: 'Logo' },
  { id: 'side', type: 'enum', label: 'Side', options: ['a', 'b'].map((value) => ({ value, label: value })) },
];

// A null passes for a declared number, since it stands for the default; an array is named as such
// and does not pass for an image record.
test.each([
  [{ size: 2, side: 'b', logo: { url: 'a.png' } }, []],
  [{ size: null }, []],
  [{ other: 1 }, ['Variable "other" is not declared in data-composition-variables.']],
  [
    { size: '2', logo: ['a.png'] },
    ['Variable "size" expected number, got string.', 'Variable "logo" expected image, got array.'],
  ],
  [{ side: 'c' }, ['Variable "side" must be one of "a", "b" (got "c").']],
])('values %j', (values, issues) => {
  expect(validateVariables(declared, values).map(formatVariableValidationIssue)).toEqual(issues);
});

// In a list, the null is dropped and "a" stays allowed. A bare text instead of a list leaves no
// options, so that even "a" is out of range.
test.each([
  [['a', null], []],
  ['a', ['enum-out-of-range']],
])('options written as %j', (options, kinds) => {
  const [root] = parseHtmlFragment(
    `<p data-composition-variables='${JSON.stringify([{ id: 'side', type: 'enum', options }])}'>`,
  );
  expect(validateVariables(readVariables(root!), { side: 'a' }).map(({ kind }) => kind)).toEqual(kinds);
});
