import { elementsIn } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES, freshEditId } from '../contract/names.ts';
import { openSource, type OpenSource } from './openSource.ts';

/** What nobody points at: it shows nothing itself, or is a part of how something else is drawn. */
const NOT_ADDRESSED = new Set(
  (
    'html head body title base meta link style script noscript template br wbr source track param ' +
    'defs lineargradient radialgradient stop clippath mask filter pattern symbol'
  ).split(' '),
);

/** Gives every element that can be pointed at an edit id, where it has none, or one that an earlier element has. */
export const assignEditIds = (html: string): string => openWithEditIds(html).html;

/** The same, and the page open for edits: reading a long film twice is felt. */
export function openWithEditIds(html: string): { html: string; source: OpenSource } {
  const source = openSource(html);
  const name = COMPOSITION_ATTRIBUTES.editId;
  const taken = new Set<string>();
  // A scene that is nothing but a template is parsed into the head.
  const { head, body } = source.page;
  const holders = [...head.children.filter(({ localName }) => localName === 'template'), ...(body ? [body] : [])];
  const without = holders
    .flatMap((holder) => [...elementsIn(holder)])
    .filter((element) => {
      if (!element.sourceCodeLocation || NOT_ADDRESSED.has(element.tagName.toLowerCase())) return false;
      const id = element.getAttribute(name)?.trim() ?? '';
      const isNew = id !== '' && !taken.has(id);
      taken.add(id);
      return !isNew;
    });
  for (const element of without) {
    const id = freshEditId((other) => taken.has(other));
    taken.add(id);
    source.setAttribute(element, name, id);
  }
  if (without.length === 0) return { html, source };
  const written = source.text();
  return { html: written, source: openSource(written) };
}
