/** Patches as edits of the text. One that points at nothing changes nothing. */
import { patchElements } from '@vantora/core/source/patchElement.ts';
import { editTimelineScript, ensureTimelineScript } from '@vantora/core/source/timelineScript.ts';
import { setTagStyleProperty } from '@vantora/parsers/html/patchTag.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { openPage, type SessionPage } from './elements.ts';
import { FIELDS, pathOfOverrideKey, readPath, type ElementRecord, type SessionPatch } from './patchPaths.ts';
import { declarationsOf, isDeclaration, mirrorValue, writeDeclaration } from './variables.ts';

/** The latest value at each key; null: removed. */
export type Overrides = ReadonlyMap<string, unknown>;

/**
 * Each patch works on the text that the one before it left. The page is opened anew every time,
 * because an edit shifts the source offsets of what follows it.
 */
export function writePatches(html: string, patches: readonly SessionPatch[]): string {
  return patches.reduce((text, patch) => writePatch(openPage(text), patch), html);
}

/** Lays the changes of an earlier session over a page. */
export function replayOverrides(html: string, overrides: Overrides): string {
  const isDeclared = ([key]: [string, unknown]) => key.startsWith('varDecl.');
  // Declarations go first, since a value is written only where its variable is declared. Within
  // both groups the order of the map is kept.
  const entries = [...[...overrides].filter(isDeclared), ...[...overrides].filter((entry) => !isDeclared(entry))];
  const placed: [path: string, record: ElementRecord][] = [];
  let text = html;
  for (const [key, value] of entries) {
    const path = pathOfOverrideKey(key);
    const place = path && readPath(path);
    if (!place || (place.kind === 'element' && value !== null && !isRecord(value))) continue;
    text = writePatch(openPage(text), value === null ? { op: 'remove', path } : { op: 'replace', path, value });
    if (place.kind === 'element' && isRecord(value)) placed.push([path, value]);
    if (place.kind !== 'variable') continue;
    // The patch has changed only the declaration; the custom property that styles read is brought
    // in line here, and null takes it off.
    const page = openPage(text);
    mirrorValue(page, place.field, value);
    text = page.text();
  }
  // Each has told its place among siblings some of which came later.
  const page = openPage(text);
  // In ascending order, what belongs further forward among the same siblings is in place before
  // the next one is counted. Records without a `childNodeIndex` stay where the first pass put
  // them.
  const again = placed
    .filter(([, { childNodeIndex }]) => childNodeIndex !== undefined)
    .toSorted(([, one], [, other]) => one.childNodeIndex! - other.childNodeIndex!)
    .flatMap(([path, record]): SessionPatch[] => {
      // The markup is read from the page and not from the record, because other overrides may have
      // changed the element since it was placed. One that has been removed again is left out.
      const element = page.lookUp((readPath(path) as { id: string }).id);
      return element ? [{ op: 'add', path, value: { ...record, html: page.outer(element) } }] : [];
    });
  // All are taken out before the first goes back, so that no index counts an element that is
  // itself still to be placed. With A on the page and records for X at 1 and Y at 2, X goes in
  // after A and Y after X.
  return writePatches(text, [...again.map(({ path }) => ({ op: 'remove' as const, path })), ...again]);
}

function writePatch(page: SessionPage, { op, path, value }: SessionPatch): string {
  const place = readPath(path);
  // In the cases below null means removal; other values are written as strings.
  const text = op === 'remove' ? null : String(value);
  const element = place && 'id' in place ? page.lookUp(place.id) : null;
  switch (place?.kind) {
    case undefined:
      break;
    case 'element':
      if (op !== 'remove' && !isRecord(value)) break;
      // Adding an element whose id is on the page replaces it, which also serves to move it. The
      // text is then opened again, as the insertion needs the offsets that hold after the removal.
      if (element) page.remove(element);
      return op === 'remove' ? page.text() : insertElement(openPage(page.text()), value as ElementRecord);
    case 'text':
      return element ? writeText(page, [element], text ?? '') : page.html;
    case 'style':
      if (element) page.editTag(element, (tag) => setTagStyleProperty(tag, place.field, text));
      break;
    case 'attribute':
      if (element) page.setAttribute(element, place.field, text);
      break;
    case 'timing':
    case 'hold':
      if (element) page.setAttribute(element, (FIELDS[place.kind] as Record<string, string>)[place.field]!, text);
      break;
    case 'metadata':
      writeMetadata(page, place.field as keyof typeof FIELDS.metadata, text);
      break;
    case 'variableDeclaration':
      if (op === 'remove' || isDeclaration(value))
        writeDeclaration(page, place.field, isDeclaration(value) ? value : null);
      break;
    case 'variable': {
      // Without a declaration there is nowhere to keep the value, so the patch does nothing.
      // Otherwise only the default changes.
      const declared = declarationsOf(page).find(({ id }) => id === place.field);
      if (declared) writeDeclaration(page, declared.id, { ...declared, default: value });
      break;
    }
    case 'script':
      // Only a text with content asks for a timeline script to be put in; an empty or removed one
      // does not.
      return editTimelineScript(text ? ensureTimelineScript(page.html) : page.html, () => text ?? '');
    case 'stylesheet':
      return writeStylesheet(page, text ?? '');
  }
  return page.text();
}

function isRecord(value: unknown): value is ElementRecord {
  const { html, parentId, siblingIndex } = (value ?? {}) as Partial<ElementRecord>;
  return (
    typeof html === 'string' && (parentId === null || typeof parentId === 'string') && typeof siblingIndex === 'number'
  );
}

/** Before the sibling that has its place now, on a line of its own where that one stands on one. */
export function insertElement(
  page: SessionPage,
  { html, parentId, siblingIndex, childNodeIndex, wordsBefore }: ElementRecord,
): string {
  const parent = parentId === null ? page.page.body : page.lookUp(parentId);
  if (!parent) return page.html;
  // `siblingIndex` counts elements only, while `childNodeIndex` counts text and comments as well.
  const next = childNodeIndex === undefined ? parent.children[siblingIndex] : parent.childNodes[childNodeIndex];
  // Once an element is gone, the texts on both sides of it read as one node. For "Hello <b>x</b>
  // world" the index is 1 and the words before are "Hello ", but the page now holds one text. The
  // element goes in 6 characters after the start of that text, provided it still begins with those
  // words.
  const words = wordsBefore && parent.childNodes[childNodeIndex! - 1]?.sourceCodeLocation?.startOffset;
  const isSplit = typeof words === 'number' && page.html.startsWith(wordsBefore!, words);
  const at = isSplit ? words + wordsBefore!.length : next?.sourceCodeLocation?.startOffset;
  if (at !== undefined) {
    // The line break and indentation in front of the sibling are repeated after the new markup.
    // Before "\n  <p>" the markup takes over the indented place, and the paragraph gets a line of
    // its own with the same two spaces.
    const indent = childNodeIndex === undefined ? (/\n[ \t]*$/.exec(page.html.slice(0, at))?.[0] ?? '') : '';
    return page.html.slice(0, at) + html + indent + page.html.slice(at);
  }
  // Nothing follows, so the element goes after the last child element, or inside the parent if a
  // node index was given or there is no child. A parent that has no place in the source, such as a
  // body whose tag is not written, leaves the end of the text.
  const last = childNodeIndex === undefined ? parent.children.at(-1) : undefined;
  if (last?.sourceCodeLocation) page.insertAfter(last, html);
  else if (parent.sourceCodeLocation) page.insertInside(parent, html);
  else return page.html + html;
  return page.text();
}

export function writeText(page: SessionPage, elements: readonly HtmlElement[], value: string): string {
  const operations = [{ type: 'text-content' as const, property: '', value }];
  const patches = elements.map((element) => ({ target: targetOf(page, element), operations }));
  return patchElements(page.html, patches).html;
}

/** For writers that open the text themselves. Ids may stand twice in a page; a place does not. */
function targetOf({ page }: SessionPage, element: HtmlElement): PatchTarget {
  return { selector: '*', selectorIndex: page.querySelectorAll('*').indexOf(element) };
}

/** A size is the root's inline style, and its attribute where it has one. */
export function writeMetadata(page: SessionPage, field: keyof typeof FIELDS.metadata, value: string | null): void {
  const { root } = page;
  if (!root) return;
  // A width of 1920 becomes "1920px" in the style but stays "1920" in the attribute. A duration
  // has no style, and null takes the property out.
  if (field !== 'duration') page.editTag(root, (tag) => setTagStyleProperty(tag, field, value && `${value}px`));
  if (field === 'duration' || root.hasAttribute(FIELDS.metadata[field]))
    page.setAttribute(root, FIELDS.metadata[field], value);
}

export function writeStylesheet(page: SessionPage, css: string): string {
  if (/<\/style/i.test(css)) throw new Error('A style sheet cannot hold the tag that ends it.');
  // The first style element of the page is the one that is replaced. If there is none, an empty
  // sheet adds none.
  const sheet = page.page.querySelector('style');
  if (sheet) page.setInner(sheet, css);
  else if (css !== '') {
    // Beside the root: a scene that is written as a template has no head of its own.
    const at = page.root?.sourceCodeLocation?.startOffset ?? 0;
    return `${page.html.slice(0, at)}<style>${css}</style>\n${page.html.slice(at)}`;
  }
  return page.text();
}
