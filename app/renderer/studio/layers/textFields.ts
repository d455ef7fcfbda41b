/*
 * Turns the description of an element into fields for its texts, and reads inline styles from its
 * attributes. When no part holds words, the element itself gives one field; when words stand in
 * parts alone, each such part gives one; when loose words stand beside them, both are listed in
 * the order of the children. `inside` must describe the element's child elements, since they are
 * matched by handle and `sourceChildIndex` counts in that list.
 */
import { splitStyleDeclarations } from '@vantora/parsers/html/styleDeclarations.ts';
import type { TextField } from '@vantora/studio-contracts/edits/selection.ts';
import type { ElementDescription } from '@vantora/studio-contracts/preview/requests.ts';

const NO_TEXT = new Set('svg canvas img video audio picture iframe script style template br wbr'.split(' '));
const NAMES: Readonly<Record<string, string>> = {
  h1: 'Heading',
  h2: 'Heading',
  h3: 'Heading',
  p: 'Paragraph',
  a: 'Link',
  li: 'Item',
};
/** Told by the field itself, or written by nobody. */
const LEFT_OUT = new Set(['style', 'class', 'id']);

/** The texts of an element that can be typed over one by one: its own, or those of the parts that it is made of. */
export function readTextFields(
  element: ElementDescription,
  inside: readonly ElementDescription[],
  stylesOf: (part: ElementDescription) => Record<string, string>,
): TextField[] {
  // Half a text would be written back as the whole of it.
  if ([element, ...inside].some(({ truncated }) => truncated)) return [];
  // Parts without words drop out here, so a heading with nothing but a br in it still becomes one
  // field.
  const parts = inside.filter(isText);
  if (parts.length === 0)
    return isText(element)
      ? [{ ...fieldOf(element, 0, 1, 'self', stylesOf(element)), value: textOf(element, inside) }]
      : [];

  // Blanks between tags do not count as loose words, so indented markup is still read as parts
  // alone.
  const isMixed = element.children.some((child) => 'text' in child && child.text.trim() !== '');
  if (!isMixed)
    return parts.map((part, at) => ({
      ...fieldOf(part, at, parts.length, 'child', stylesOf(part)),
      sourceChildIndex: inside.indexOf(part),
    }));
  // Counts just what becomes a field, so skipped blanks leave no gap: "a ", a b and " on" get the
  // keys text-node:0, child:1:b and text-node:2.
  let count = 0;
  return element.children.flatMap((child): TextField[] => {
    if ('text' in child) {
      if (child.text.trim() === '') return [];
      count += 1;
      const rest = {
        tagName: '#text',
        attributes: [],
        inlineStyles: {},
        computedStyles: {},
        source: 'text-node' as const,
      };
      // The value keeps its outer blanks, as they part these words from the neighbouring ones.
      return [{ key: `text-node:${count - 1}`, label: `Text ${count}`, value: child.text, ...rest }];
    }
    const part = parts.find(({ handle }) => handle === child.handle);
    if (!part) return [];
    count += 1;
    // The number of children serves only to be above 1 here: with loose words and a part there are
    // at least two, so the label is numbered.
    return [
      {
        ...fieldOf(part, count - 1, element.children.length, 'child', stylesOf(part)),
        sourceChildIndex: inside.indexOf(part),
      },
    ];
  });
}

/** A text that is broken by hand has a line feed at each break, and none that only its file has. */
function textOf({ children }: ElementDescription, inside: readonly ElementDescription[]): string {
  const breaks = new Set(inside.filter(({ tag }) => tag === 'br').map(({ handle }) => handle));
  // Blanks are collapsed before the breaks go in, or the line feeds would be collapsed with them.
  // "\n  Always", a br and "a light\n  on" become "Always\na light on".
  return children
    .map((child) => ('text' in child ? child.text.replaceAll(/\s+/g, ' ') : breaks.has(child.handle) ? '\n' : ''))
    .join('')
    .split('\n')
    .map((line) => line.trim())
    .join('\n');
}

const isText = ({ tag, text }: ElementDescription) => text.trim() !== '' && !NO_TEXT.has(tag);

function fieldOf(
  { tag, text, attributes }: ElementDescription,
  at: number,
  count: number,
  source: 'self' | 'child',
  computedStyles: Record<string, string>,
): TextField {
  // Without a key of its own a part is known by place and tag, as in child:0:b, so its key changes
  // when its place does.
  const key = attributes.find(([name]) => name === 'data-vna-text-key')?.[1] ?? `${source}:${at}:${tag}`;
  return {
    key,
    label: `${NAMES[tag] ?? 'Text'}${count > 1 ? ` ${at + 1}` : ''}`,
    value: text,
    tagName: tag,
    attributes: attributes
      .filter(([name]) => !LEFT_OUT.has(name) && !name.startsWith('data-vna-'))
      .map(([name, value]) => ({ name, value })),
    inlineStyles: readInlineStyles(attributes),
    computedStyles,
    source,
  };
}

export function readInlineStyles(attributes: ElementDescription['attributes']): Record<string, string> {
  const style = attributes.find(([name]) => name === 'style')?.[1] ?? '';
  return Object.fromEntries(
    splitStyleDeclarations(style).flatMap((declaration) => {
      // A value may hold colons itself, so all after the first is joined again: "background:
      // url(data:x)" keeps "url(data:x)". A declaration without a colon is dropped.
      const [name = '', ...value] = declaration.split(':');
      return value.length ? [[name.trim(), value.join(':').trim()]] : [];
    }),
  );
}

/** The field of words that are added beside others, in their looks. */
export function newTextChildField(
  { computedStyles: like }: Pick<TextField, 'computedStyles'> = { computedStyles: {} },
): TextField {
  // Stands in for each look that is missing or empty in `like`: given just a red colour, the new
  // words are red, 16px and of weight 400.
  const usual = { 'font-family': 'inherit', 'font-size': '16px', 'font-weight': '400', color: 'inherit' };
  return {
    key: `child:new:${Date.now()}`,
    label: 'Text',
    value: 'New text',
    tagName: 'span',
    attributes: [],
    inlineStyles: Object.fromEntries(Object.entries(usual).map(([name, value]) => [name, like[name] || value])),
    computedStyles: {},
    source: 'child',
  };
}
