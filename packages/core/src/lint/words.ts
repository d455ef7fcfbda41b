/** How findings name things. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';

/** `<video id="clip">`. */
export function tagWithId({ tagName, id }: HtmlElement): string {
  return id === '' ? `<${tagName}>` : `<${tagName} id="${id}">`;
}

/** `<p class="title" data-start="2">`: what is usually enough to find an element again. */
function shortTag(element: HtmlElement): string {
  const className = element
    .getAttribute('class')
    ?.split(/\s+/)
    .find((name) => name !== '' && name !== 'clip');
  const track = element.getAttribute(ATTRIBUTE.trackIndex) ?? element.getAttribute('data-track');
  const parts: [string, string | null | undefined][] = [
    ['class', className],
    [ATTRIBUTE.compositionId, element.getAttribute(ATTRIBUTE.compositionId)],
    [ATTRIBUTE.start, element.getAttribute(ATTRIBUTE.start)],
    [ATTRIBUTE.trackIndex, track],
  ];
  const written = parts.filter(([, value]) => typeof value === 'string').map(([name, value]) => ` ${name}="${value}"`);
  return `<${element.tagName}${written.join('')}>`;
}

export function labelOf(element: HtmlElement): string {
  return element.id === '' ? shortTag(element) : `#${element.id}`;
}

/** At most a thousandth of a second, without trailing zeros. */
export function seconds(value: number): string {
  if (!Number.isFinite(value)) return '…';
  return String(Math.round(value * 1000) / 1000);
}

export function quoted(text: string): string {
  return `"${text}"`;
}
