/** A new layer lies where another element does, and moves with it. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import { splitStyleDeclarations } from '@vantora/parsers/html/styleDeclarations.ts';
import { idSelector } from '../../contract/idSelector.ts';
import { copyTweensToSelector } from '../../gsap/cutTweens.ts';
import type { OpenSource } from '../openSource.ts';
import { editTimelineScript } from '../timelineScript.ts';
import { slugOf } from './derivedNames.ts';

/** What would draw the picture's own frame once more around the cut-out, or lie elsewhere than the picture does. */
export const leftBehind =
  /^(?:background|border(?!-radius)|box-shadow|outline|filter|backdrop-filter|object-|z-index|clip-path|mask|-webkit-mask|anchor-name|animation)/;

/** The two stay on each other when the picture moves. */
export const moveLike = (html: string, id: string, newId: string) =>
  editTimelineScript(html, (script) => copyTweensToSelector(script, idSelector(id), idSelector(newId), 0));

/** So that others can lie where it does, wherever the page puts it. */
export function nameAnchor(source: OpenSource, element: HtmlElement, anchor: string): void {
  const style = [element.getAttribute('style')?.trim().replace(/;$/, ''), `anchor-name: ${anchor}`];
  source.setAttribute(element, 'style', style.filter(Boolean).join('; '));
}

/** Attributes as a tag holds them. */
export const tagOf = (attributes: [string, string][]) =>
  attributes.map(([name, value]) => ` ${name}="${escapeAttribute(value, '"')}"`).join('');

interface Looks {
  /** Of the element itself. */
  own: [name: string, value: string][];
  /** With what the page's rules say of it. */
  all: Map<string, string>;
}

export function looksOf(picture: HtmlElement, rules: { name: string; value: string }[]): Looks {
  const own = splitStyleDeclarations(picture.getAttribute('style') ?? '').flatMap((declaration) => {
    const colon = declaration.indexOf(':');
    const name = declaration.slice(0, colon).trim().toLowerCase();
    return colon > 0 && name ? [[name, declaration.slice(colon + 1).trim()] as [string, string]] : [];
  });
  return { own, all: new Map([...rules.map(({ name, value }) => [name, value] as const), ...own]) };
}

/** A picture whose place and size are written down has them copied; any other is followed by where it comes to lie. */
export function placed({ all }: Looks, pictureId: string): { anchor?: string; declarations: string[] } {
  const plain = ['background: none', 'border-color: transparent', 'box-shadow: none', 'filter: none'];
  const has = (...names: string[]) => names.every((name) => all.has(name) && all.get(name) !== 'auto');
  const isPlaced = /^(?:absolute|fixed)/.test(all.get('position') ?? '');
  if (isPlaced && has('width', 'height') && (has('inset') || has('left', 'top')))
    return {
      declarations: [
        ...['position', 'inset', 'left', 'top', 'width', 'height']
          .filter((name) => has(name))
          .map((name) => `${name}: ${all.get(name)}`),
        ...plain,
      ],
    };
  const anchor = `--${slugOf(pictureId) || 'picture'}`;
  const sides = ['left: anchor(left)', 'top: anchor(top)', 'width: anchor-size(width)', 'height: anchor-size(height)'];
  return {
    anchor,
    declarations: ['position: absolute', `position-anchor: ${anchor}`, 'inset: auto', ...sides, 'margin: 0', ...plain],
  };
}
