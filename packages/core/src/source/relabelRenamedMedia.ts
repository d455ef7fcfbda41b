/*
 * Renames the labels of clips after their media file has got a new name. It first collects the
 * elements whose addresses lead to the new path, then adds those derived from them by id, and
 * edits the labels in the opened source. A label that is missing is written only where the
 * element's id shows that it was called after the old file.
 */
import { elementsIn } from '@vantora/parsers/html/document.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { COMPOSITION_ATTRIBUTES } from '../contract/names.ts';
import { fileOfAddress, folderOf } from '../references/projectPaths.ts';
import { openSource } from './openSource.ts';

const labelName = COMPOSITION_ATTRIBUTES.label;
const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1);
/**
 * Cuts the last extension only, and leaves a name such as ".env" whole because something must
 * stand before the dot.
 */
const stemOf = (path: string) => nameOf(path).replace(/(?<=.)\.[^.]*$/, '');
const slugOf = (text: string) => text.toLowerCase().replaceAll(/[^\p{L}\p{N}]+/gu, '-');

/**
 * Clips that were called after a file take its new name, and so does what was cut out of them. Names that somebody has
 * chosen stay. The page's addresses lead to the new path already.
 */
export function relabelRenamedMedia(html: string, page: ProjectPath, oldName: string, path: ProjectPath): string {
  if (nameOf(path) === oldName) return html;
  const source = openSource(html);
  // Only the new path counts as existing, so an address resolves to it or to nothing of interest.
  const lookUp = { folder: folderOf(page), has: (file: ProjectPath) => file === path };
  const leadsThere = (address: string | null) => fileOfAddress(address ?? '', lookUp)?.path === path;
  const elements = [...elementsIn(source.page.documentElement)].filter(({ sourceCodeLocation }) => sourceCodeLocation);
  const showing = new Set(
    elements.filter((one) => ['src', 'data-derived-src'].some((name) => leadsThere(one.getAttribute(name)))),
  );
  // Empty ids are left out, since an element without an origin is looked up as "" below.
  const ids = new Set([...showing].map(({ id }) => id).filter(Boolean));
  const oldSlug = slugOf(stemOf(oldName));

  for (const element of elements) {
    const origin = element.getAttribute('data-derived-from')?.replace(/^#/, '');
    if (!showing.has(element) && !ids.has(origin ?? '')) continue;
    const label = element.getAttribute(labelName);
    if (label) source.setAttribute(element, labelName, renamedLabel(label, oldName, path));
    else if (label === null && [element.id, element.id.replace(/[_-]\d+$/, '')].map(slugOf).includes(oldSlug)) {
      // An id such as "beach-2" matches "beach.mp4" once its number is cut off. The label is put
      // right behind the tag name.
      const written = ` ${labelName}="${escapeAttribute(stemOf(path), '"')}"`;
      source.editTag(element, (tag) => tag.replace(/^<[^\s/>]+/, (opening) => opening + written));
    }
  }
  return source.text();
}

/** "beach", "beach.mp4", "beach 2" and "Dog cutout (from beach)" all follow; "At the beach" does not. */
function renamedLabel(label: string, oldName: string, path: ProjectPath): string {
  const [, before = '', called = '', after = ''] = /^(.*\(from )(.*)(\))$/.exec(label) ?? [label, '', label, ''];
  for (const [old, now] of [
    [oldName, nameOf(path)],
    [stemOf(oldName), stemOf(path)],
  ] as const) {
    const rest = called.startsWith(old) ? called.slice(old.length) : undefined;
    // The rest may be empty or a number, as in "beach 2" or "beach (2)", and is kept. "beach
    // house" leaves " house" and does not match.
    if (rest !== undefined && /^(?: \(?\d+\)?)?$/.test(rest)) return before + now + rest + after;
  }
  return label;
}
