import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { idSelectorPattern } from '../contract/idSelector.ts';
import { AUDIO_GROUP_TAG, COLOR_GROUP_TAG, COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { FIRST_ID_ATTR, OUTSIDE_SELECTED_ATTR } from '../marks.ts';
import type { Mount } from './scene.ts';

/**
 * Styles and scripts of a mount look no further than the mount, but those of the file around it would reach in: where both
 * have a "#title", the mount's gets a name of its own. So it does where something else in the page has the id of a
 * gradient, a clip path or a label that the mount uses, since these are found by their ids in the whole page.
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

  const idsAround = createIdsAround(page);
  for (const mount of mounts) {
    const elements = [...ownElements(mount.root)];
    const own = new Set(elements.flatMap((element) => (isNamedFromAfar(element) ? [] : element.id)));
    const around = idsAround(mount.root);
    const used = [
      ...elements.flatMap(({ attrs }) => attrs.flatMap(({ name, value }) => referencedIds(name, value))),
      ...mount.scene.sheets.flatMap((sheet) => referencedIds('style', sheet.textContent)),
    ];
    const suffix = mount.runtimeId.replaceAll(/[^\w-]/g, '_');
    for (const id of new Set([...used, ...[...own].filter((one) => around.has(one))])) {
      if (!own.has(id) || count.get(id)! < 2 || !PLAIN_ID.test(id)) continue;
      // The page's own scripts know no other name, and find the first that has it.
      const isSpared = !around.has(id) && elements.includes(first.get(id)!) && isNamedIn(outside, id);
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

/** One that styles and scripts write as it is. */
const PLAIN_ID = /^(?!-?\d)[\w\u0080-\uFFFF-]+$/;

/** Groups are named by their members, wherever these stand, and the compiler's own ids by nobody. */
const isNamedFromAfar = (element: HtmlElement) =>
  element.tagName === AUDIO_GROUP_TAG || element.tagName === COLOR_GROUP_TAG || element.hasAttribute(FIRST_ID_ATTR);

/** The ids that the files around a mount have themselves, as they were written. */
function createIdsAround(page: HtmlDocument) {
  const known = new Map<HtmlElement, ReadonlySet<string>>();
  const within = (root: HtmlElement): ReadonlySet<string> => {
    const ids = known.get(root) ?? new Set([...(root === page.documentElement ? [] : idsAround(root)), ...idsOf(root)]);
    known.set(root, ids);
    return ids;
  };
  const idsAround = ({ parentElement: around }: HtmlElement): ReadonlySet<string> =>
    !around || around === page.documentElement || around.hasAttribute(ATTRIBUTE.compositionFile)
      ? within(around ?? page.documentElement)
      : idsAround(around);
  return idsAround;
}

function* idsOf(root: HtmlElement): Generator<string> {
  for (const element of ownElements(root)) {
    const id = element.getAttribute(FIRST_ID_ATTR) ?? element.id;
    if (id) yield id;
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
