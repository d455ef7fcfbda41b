/*
 * Checks which elements, attributes and addresses are dropped from a fragment of markup and which
 * come through unchanged.
 */
import { expect, test } from 'vitest';
import { sanitizeHtmlFragment } from './sanitizeMarkup.ts';

test.each([
  [
    '<p id="a" data-start="1" style="top: 0">x <b>y</b><br></p>',
    '<p id="a" data-start="1" style="top: 0">x <b>y</b><br></p>',
  ],
  ['<p onclick="x()" ONLOAD=y>a<script>b</script><iframe srcdoc="c"></iframe></p>', '<p>a</p>'],
  [
    '<a href=" java\nscript:x()">a</a><img src="data:image/png;base64,x">',
    '<a>a</a><img src="data:image/png;base64,x">',
  ],
  ['<img src="data:image/svg+xml,x"><img src="pictures/a.png">', '<img><img src="pictures/a.png">'],
  [
    '<svg><a xlink:href="javascript:x"><set attributeName="href" to="javascript:x"/><path d="M0 0"/></a></svg>',
    '<svg><a><path d="M0 0"></path></a></svg>',
  ],
  ['</div><div onclick=x>a<!-- b -->', '<div>a</div>'],
  ['<math><b>a</b><xmp><img src=b onerror="c()"></xmp></math>', '<math></math><b>a</b>'],
  ['a & b < c', 'a &amp; b &lt; c'],
])('%s', (markup, clean) => {
  // The whole output is compared, so what parsing evens out shows as well: a self-closed path gets
  // an end tag, and a stray end tag disappears.
  expect(sanitizeHtmlFragment(markup)).toBe(clean);
});
