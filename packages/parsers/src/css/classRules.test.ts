/*
 * Checks that changing one rule of a style sheet leaves the text around it untouched. One shared
 * sheet goes through replacing, adding and leaving alone, and further tests cover how declarations
 * split and which rules count as top-level ones.
 */
import { expect, test } from 'vitest';
import { parseDeclarations, scanCssRules, setClassRuleStyles } from './classRules.ts';

/**
 * The brace in the string must not end the first rule. The uneven blanks of the second one let the
 * selector `.b > .c` match only after both are normalized.
 */
const CSS = `/* one */ .a { content: "}"; color: red }\n\n.b  >  .c{top:0}`;

test.each([
  ['.a', { color: 'blue' }, CSS.replace('color: red }', 'color: blue; }')],
  ['.b > .c', { top: null, left: '1px' }, CSS.replace('{top:0}', ' { left: 1px; }')],
  ['.d', { color: null }, CSS],
  ['.d', { color: 'red' }, `${CSS}\n.d { color: red; }\n`],
])('%s takes %j', (selector, styles, after) => {
  expect(setClassRuleStyles(CSS, selector, styles)).toBe(after);
});

test('declarations end at their own semicolons', () => {
  expect([...parseDeclarations('background: url(a;b); font: "x;y"; color: red; color: blue;;')]).toEqual([
    ['background', 'url(a;b)'],
    ['font', '"x;y"'],
    ['color', 'blue'],
  ]);
  const shade = 'linear-gradient(rgba(0, 0, 0, 0.5), #fff) no-repeat';
  expect(setClassRuleStyles(`.a { background: ${shade} }`, '.a', { top: '0' })).toContain(`background: ${shade};`);
  // The empty pair of braces has no selector and is dropped; the unclosed `.a` runs to the end and
  // counts.
  expect(scanCssRules('{} .a {')).toHaveLength(1);
});

test('comments open no text, and rules inside at-rules are not the sheet’s own', () => {
  const css = `@import "a.css"; .a { /* it's } */ top: 0 } @media print { .x { top: 0 } .b { top: 0 } } .c { top: 0 }`;
  expect(scanCssRules(css).map(({ selector }) => selector)).toEqual(['.a', '.c']);
  expect(setClassRuleStyles(css, '.a', { top: '1px' })).toBe(css.replace(`/* it's } */ top: 0`, 'top: 1px;'));
});
