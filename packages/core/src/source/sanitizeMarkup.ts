/** Markup from outside a project (pasted, dropped, generated), without anything that runs or loads pages. */
import { elementsIn, HtmlDocument, type HtmlElement } from '@vantora/parsers/html/document.ts';

const REMOVED = new Set(
  // The text of the last ones would be written as it is, and may read as elements in its new place.
  (
    'script style link meta base title iframe frame frameset object embed applet portal noscript template form input ' +
    'button select textarea xmp noembed noframes plaintext'
  ).split(' '),
);
const ADDRESSES = new Set([
  'href',
  'src',
  'poster',
  'action',
  'formaction',
  'background',
  'cite',
  'data',
  'ping',
  'srcset',
]);
/** Elements that write into the attributes of another one while the page plays. */
const ATTRIBUTE_WRITERS = new Set(['animate', 'set']);

export function sanitizeHtmlFragment(markup: string): string {
  const holder = new HtmlDocument(`<!doctype html><body>${markup}`).body;
  if (!holder) return '';
  for (const element of [...elementsIn(holder)]) {
    const writesAddress =
      ATTRIBUTE_WRITERS.has(element.tagName) && /href|^on/i.test(element.getAttribute('attributeName') ?? '');
    if (REMOVED.has(element.tagName.toLowerCase()) || writesAddress) element.remove();
    else cleanAttributes(element);
  }
  return holder.innerHTML.replaceAll(/<!--[^]*?-->/g, '');
}

function cleanAttributes(element: HtmlElement): void {
  element.attrs = element.attrs.filter(({ name, value }) => {
    if (/^on/i.test(name) || name === 'srcdoc' || name === 'is') return false;
    if (ADDRESSES.has(name.toLowerCase())) return isSafeAddress(value);
    return name !== 'style' || !/expression\(|javascript:|-moz-binding|behavior\s*:/i.test(value);
  });
}

/** Paths, pages of the web, and pictures, sounds and fonts that stand in the address itself. */
function isSafeAddress(address: string): boolean {
  // Browsers read over blanks and control characters inside a scheme.
  const bare = address.replaceAll(/[^!-~\u0080-\uFFFF]/g, '');
  const scheme = /^([a-z][a-z\d+.-]*):/i.exec(bare)?.[1]?.toLowerCase();
  if (scheme === undefined || ['http', 'https', 'blob', 'mailto'].includes(scheme)) return true;
  return scheme === 'data' && /^data:(?:image\/(?!svg)|audio\/|video\/|font\/)/i.test(bare);
}
