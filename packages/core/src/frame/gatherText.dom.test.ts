/*
 * Runs plainTextOf on small pieces of HTML: inline parts join, a br becomes a line break, blocks
 * are parted by a space, and a picture, a wordless element, an inner composition or an empty
 * section gives null.
 */
import { expect, test } from 'vitest';
import { plainTextOf } from './gatherText.ts';

test.each([
  { html: '<h1><span>Always</span> <b>a light</b> on</h1>', text: 'Always a light on' },
  { html: '<p>One<br>two</p>', text: 'One\ntwo' },
  { html: '<div><p>One</p><p>two</p><style>p { color: red }</style></div>', text: 'One two' },
  { html: '<div>Look <img src="a.png"></div>', text: null },
  { html: '<div>Look <i class="dot"></i></div>', text: null },
  { html: '<div>Scene <div data-composition-id="inner">words</div></div>', text: null },
  { html: '<section></section>', text: null },
])('$html is read as $text', ({ html, text }) => {
  document.body.innerHTML = html;
  expect(plainTextOf(document.body.firstElementChild!)).toBe(text);
});
