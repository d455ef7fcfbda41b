import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { idSelectorPattern } from '../contract/idSelector.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { FIRST_ID_ATTR, OUTSIDE_SELECTED_ATTR } from '../marks.ts';
import type { Mount } from './scene.ts';

/**
 * A gradient, a clip path or a label is found by its id in the whole page. Where a mount uses such an id and something
 * else has the same, the mount's gets a name of its own. All other ids stay: styles and scripts of a mount look no
 * further than the mount.
 */
export function renameSharedIds(page: HtmlDocument, mounts: Mount[]): void {
  if (mounts.length === 0) return;
  const count = new Map<string, number>();
  const first = new Map<string, HtmlElement>();
  for (const element of page.querySelectorAll('[id]')) {
    count.set(element.id, (count.get(element.id) ?? 0) + 1);
    if (!first.has(element.id)) first.set(element.id, element);
  }
  const outside = page
    .querySelectorAll('script')
    .map(({ textContent }) => textContent)
    .join('\n');

  for (const mount of mounts) {
    const elements = [...ownElements(mount.root)];
    const own = new Set(elements.map(({ id }) => id));
    const used = [
      ...elements.flatMap(({ attrs }) => attrs.flatMap(({ name, value }) => referencedIds(name, value))),
      ...mount.scene.sheets.flatMap((sheet) => referencedIds('style', sheet.textContent)),
    ];
    const suffix = mount.runtimeId.replaceAll(/[^\w-]/g, '_');
    for (const id of used) {
      if (!own.has(id) || count.get(id)! < 2 || !/^[\w-]+$/.test(id)) continue;
      // The page's own scripts know no other name, and find the first that has it.
      const isSpared = elements.includes(first.get(id)!) && isNamedIn(outside, id);
      if (isSpared) mount.root.setAttribute(OUTSIDE_SELECTED_ATTR, `a script outside the scene selects #${id}`);
      else mount.ids[id] = `${id}--${suffix}`;
    }
    if (Object.keys(mount.ids).length === 0) continue;
    for (const element of elements) {
      for (const attribute of element.attrs) {
        if (attribute.name !== 'id') attribute.value = renameReferences(attribute.name, attribute.value, mount.ids);
      }
      const renamed = Object.hasOwn(mount.ids, element.id) ? mount.ids[element.id] : undefined;
      if (renamed === undefined) continue;
      if (!element.hasAttribute(FIRST_ID_ATTR)) element.setAttribute(FIRST_ID_ATTR, element.id);
      element.setAttribute('id', renamed);
    }
  }
}

const isNamedIn = (script: string, id: string) =>
  idSelectorPattern(id).test(script) || new RegExp(`getElementById\\(\\s*["'\`]${id}["'\`]`).test(script);

/** Without what is mounted in it. */
export function* ownElements(element: HtmlElement): Generator<HtmlElement> {
  yield element;
  for (const child of element.children) if (!child.hasAttribute(ATTRIBUTE.compositionFile)) yield* ownElements(child);
}

const ID_LISTS = new Set(['for', 'headers', 'list', 'form', 'aria-labelledby', 'aria-describedby', 'aria-controls']);
export const FRAGMENT_URL = /url\(\s*(["']?)#([^\s"')]+)\1\s*\)/g;

function referencedIds(name: string, value: string): string[] {
  if (ID_LISTS.has(name)) return value.split(/\s+/);
  if (name === 'href' && value.startsWith('#')) return [value.slice(1)];
  return value.includes('url(') ? [...value.matchAll(FRAGMENT_URL)].map((match) => match[2]!) : [];
}

function renameReferences(name: string, value: string, ids: Record<string, string>): string {
  const renamed = (id: string) => (Object.hasOwn(ids, id) ? ids[id]! : id);
  if (ID_LISTS.has(name)) return value.split(/(\s+)/).map(renamed).join('');
  if (name === 'href' && value.startsWith('#')) return `#${renamed(value.slice(1))}`;
  return value.replace(FRAGMENT_URL, (_, quote: string, id: string) => `url(${quote}#${renamed(id)}${quote})`);
}

/** A scene's styles stand in the page once, so each of its mounts says in this property which element an address means. */
export const addressProperty = (id: string) => `--vna-url-${id}`;
