/*
 * Feeds short pieces of markup to `setTextFields` and `setWords` and compares the text that comes
 * back, blanks included. The cases cover fields changed or left out, a label that follows its
 * words, and words held by a variable.
 */
import { createCompositionSession } from '@vantora/sdk/session/compositionSession.ts';
import type { TextField } from '@vantora/studio-contracts/edits/selection.ts';
import { expect, test } from 'vitest';
import { setTextFields, setWords } from './setTexts.ts';

const field = (key: string, value: string, sourceChildIndex?: number) =>
  ({ key, value, source: key.split(':')[0], sourceChildIndex, inlineStyles: {} }) as TextField;
/**
 * The number in a key counts texts and elements together, while the last argument counts elements
 * alone: `deck` is 3 in its key but child 1.
 */
const was = [
  field('text-node:0', 'a '),
  field('child:1:b', 'light', 0),
  field('text-node:2', ' on '),
  field('child:3:i', 'deck', 1),
];

// Null leaves a field out. Blanks around a bare text outlive its words: `the` keeps the blank
// after `a`, and ` on ` brings its own, hence two in a row.
test.each([
  {
    why: 'the text before a removed part is retyped',
    now: ['the', null, ' on ', 'deck'],
    after: 'the  on <i>deck</i>',
  },
  { why: 'all change at once', now: ['the', null, 'at', 'sea'], after: 'the  at <i>sea</i>' },
  { why: 'a text goes with the part behind it', now: ['a ', 'lamp', null, null], after: 'a <b>lamp</b>  ' },
])('$why', ({ now, after }) => {
  const fields = was.flatMap((old, at) => (now[at] ? [{ ...old, value: now[at] }] : []));
  const html = '<p id="t">a <b>light</b> on <i>deck</i></p>';
  expect(setTextFields(html, { id: 't', label: 'Text' }, was, fields)).toBe(`<p id="t">${after}</p>`);
});

test('lines that were broken by hand stay lines', () => {
  // The label has a blank where the heading has a break, so the two match only when blanks are
  // disregarded.
  const html = '<h2 id="t" data-label="Always a light on">Always<br />a light on</h2>';
  const lines = [field('self:0:h2', 'Always\na light on')];
  const typed = [field('self:0:h2', 'Always\na lamp on')];
  expect(setTextFields(html, { id: 't', label: 'Text' }, lines, typed)).toBe(
    '<h2 id="t" data-label="Always a lamp on">Always<br />a lamp on</h2>',
  );
});

test('what a variable says is typed into the variable', () => {
  const declared = JSON.stringify([{ id: 'head', type: 'string', label: 'Head', default: 'First' }]);
  const html = `<div data-composition-id="film" data-composition-variables='${declared}'><h1 id="t" data-var-text="head">First</h1></div>`;
  const typed = setWords(html, { id: 't', label: 'Text' }, 'Salt &amp; <b>sea</b>');
  expect(typed).toContain('data-var-text="head">Salt &amp; <b>sea</b></h1>');
  // The element keeps the markup, but the variable's default takes the plain text.
  expect(createCompositionSession(typed).getVariableDeclarations()).toMatchObject([{ default: 'Salt & sea' }]);
});
