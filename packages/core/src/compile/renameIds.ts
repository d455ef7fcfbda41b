import { elementsIn, type HtmlDocument } from '@vantora/parsers/html/document.ts';
import { FIRST_ID_ATTR } from '../marks.ts';
import type { Mount } from './scene.ts';

/**
 * A gradient, a clip path or a label is found by its id in the whole page. Where a mount uses such an id and something
 * before it has the same, the mount's gets a name of its own. All other ids stay: styles and scripts of a mount look no
 * further than the mount.
 */
export function renameSharedIds(page: HtmlDocument, mounts: Mount[]): void {
  if (mounts.length === 0) return;
  const count = new Map<string, number>();
  for (const element of page.querySelectorAll('[id]')) count.set(element.id, (count.get(element.id) ?? 0) + 1);

  for (const mount of mounts) {
    const elements = [mount.root, ...elementsIn(mount.root)];
    const own = new Set(elements.map(({ id }) => id));
    for (const element of elements) {
      for (const { value, name } of element.attrs) {
        for (const id of referencedIds(name, value)) {
          if (own.has(id) && count.get(id)! > 1 && /^[\w-]+$/.test(id)) mount.ids[id] = `${id}--${mount.runtimeId}`;
        }
      }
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

const ID_LISTS = new Set(['for', 'headers', 'list', 'form', 'aria-labelledby', 'aria-describedby', 'aria-controls']);
const FRAGMENT_URL = /url\(\s*(["']?)#([^\s"')]+)\1\s*\)/g;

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
