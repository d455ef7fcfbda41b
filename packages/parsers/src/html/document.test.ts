/*
 * Checks that huge or deeply nested pages can still be read, searched, copied and written, and
 * that a selector needing too many steps throws.
 */
import { expect, test } from 'vitest';
import { HtmlDocument } from './document.ts';

/**
 * About 100,000 characters whatever the markup: `<div>` comes 20,000 times.
 */
const many = (markup: string) => markup.repeat(100_000 / markup.length);

test.each(['<div>', '<b>', '<template>', '<table><tr><td>', '<a><b><p>', '<svg><foreignObject>', '<table>x<b>'])(
  'a page of nothing but %s is read, searched, copied and written',
  (markup) => {
    const page = new HtmlDocument(`${many(markup)}<i id="last">end`);
    expect(page.documentElement.textContent).toContain('end');
    expect(page.getElementById('last')?.matches('#last')).toBe(true);
    expect(page.documentElement.clone().outerHTML).toContain('id="last"');
  },
);

test('a selector that would take years is refused', () => {
  const page = new HtmlDocument('<div>'.repeat(500));
  expect(() => page.querySelectorAll('.a div div div div div')).toThrow('takes too long');
  // The outermost two of the 500 nested divs lack two div ancestors, which leaves 498.
  expect(page.querySelectorAll('div div div')).toHaveLength(498);
});
