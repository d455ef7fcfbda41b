/*
 * Finds a name for an element from its attributes, its text or, failing those, its tag.
 * `readableLabel` then works on such a label: one that equals the tag is taken to mean that no
 * name was found, and a word for the kind replaces it.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { ORIGINAL_COMPOSITION_ID_ATTR } from '@vantora/core/marks.ts';
import type { ElementDescription } from '@vantora/studio-contracts/preview/requests.ts';

type Described = Pick<ElementDescription, 'attributes' | 'tag' | 'text'>;

/**
 * Includes the ellipsis: longer words keep at most 39 characters before it.
 */
const LONGEST = 40;
/**
 * The cut counts UTF-16 units and can split a surrogate pair; the half left at the end is removed.
 */
const HALF_EMOJI = /[\uD800-\uDBFF]$/;

export const attributeOf = ({ attributes }: Pick<Described, 'attributes'>, wanted: string): string | null =>
  attributes.find(([name]) => name === wanted)?.[1] ?? null;

/** What an element is called: its author's word for it, else the first of its names, else its words. */
export function layerLabelOf(element: Described): string {
  const own = (name: string) => attributeOf(element, name)?.trim();
  const composition = own(ORIGINAL_COMPOSITION_ID_ATTR) ?? own(names.compositionId);
  // Drops folders and ending: `scenes/sea-map.html` becomes `sea-map`, which `readable` turns into
  // `Sea map`.
  const file = (own(names.compositionSrc) ?? own(names.compositionFile))?.replace(/^.*\/|\.html?$/g, '');
  const words = element.text.replaceAll(/\s+/g, ' ').trim();
  // `||` rather than `??`, so that a blank name also gives way to the next.
  return (
    own(names.label) ||
    readable(composition === 'main' ? undefined : composition) ||
    readable(file) ||
    own(names.group) ||
    readable(own('id')) ||
    readable(own('class')?.split(/\s+/)[0]) ||
    (words.length > LONGEST ? `${words.slice(0, LONGEST - 1).replace(HALF_EMOJI, '')}…` : words) ||
    element.tag
  );
}

const readable = (name = '') =>
  name
    .replaceAll(/[-_]+/g, ' ')
    .trim()
    .replace(/^./, (letter) => letter.toUpperCase());

const KINDS: Partial<Record<string, string>> = {
  audio: 'Sound',
  canvas: 'Drawing',
  div: 'Box',
  img: 'Picture',
  p: 'Text',
  span: 'Text',
  svg: 'Drawing',
};

/** For a person to read: an element that nobody has named is called by its kind. */
export function readableLabel({ label, tagName }: { label: string; tagName: string }): string {
  // So `h2` becomes Heading, `img` Picture, and `section`, which has no entry, Section.
  if (label !== tagName) return label;
  return /^h[1-6]$/.test(tagName) ? 'Heading' : (KINDS[tagName] ?? readable(tagName));
}
