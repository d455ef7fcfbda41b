import { folderOf, rewriteReferences } from '@vantora/core/compile/assetPaths.ts';
import { COMPOSITION_ATTRIBUTES } from '@vantora/core/contract/names.ts';
import { resolveAsset, scenePathOf } from '@vantora/core/lint/project/readProject.ts';
import { elementsIn, HtmlDocument, type HtmlElement } from '@vantora/parsers/html/document.ts';
import { extensionsOf, isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

type Restorable = { page: ProjectPath; id: string; path: ProjectPath };

/** What one page, style sheet or script names. */
export interface References {
  /** As often as it names them. */
  media: ProjectPath[];
  /** Further texts to look into. */
  texts: ProjectPath[];
  /** Pictures and clips that stand in for the file which they were made from. */
  derived: (Restorable & { from: ProjectPath })[];
}

/** A limit on the length, or the text of an embedded picture would take minutes. */
const mediaInScript = new RegExp(
  `["'\`]([^"'\`\\s]{1,300}\\.(?:${extensionsOf('video', 'audio', 'image', 'font').join('|')}))["'\`]`,
  'gi',
);
const isText = (path: string) => /\.(?:html?|css|m?js)$/i.test(path) && !/\.min\.m?js$/i.test(path);

/** A medium that a script names counts only where it is there: the text may be anything. */
export function readReferences(text: string, path: ProjectPath, has: (path: ProjectPath) => boolean): References {
  const found: References = { media: [], texts: [], derived: [] };
  const folder = folderOf(path);
  const add = (reference: string, onlyThere = false) => {
    const asset = resolveAsset(reference, folder, has);
    if (asset && isMedia(asset.path) && (asset.found || !onlyThere)) found.media.push(asset.path);
    else if (asset?.found && isText(asset.path)) found.texts.push(asset.path);
  };
  const addScript = (script: string) => {
    for (const [, reference] of script.matchAll(mediaInScript)) add(reference!, true);
  };
  if (/\.m?js$/i.test(path)) {
    addScript(text);
    return found;
  }
  const page = new HtmlDocument(/\.css$/i.test(path) ? `<style>${text}</style>` : text).documentElement;
  rewriteReferences(page, (reference) => {
    add(reference);
    return reference;
  });
  for (const element of elementsIn(page)) {
    if (element.tagName === 'script' && !element.getAttribute('src')) addScript(element.textContent);
    // A cut-out lies over its original; it does not take its place.
    const [from, shown] = ['data-derived-src', 'src'].map((name) => element.getAttribute(name));
    if (from && shown && !element.hasAttribute('data-derived-from')) {
      const [original, derived] = [from, shown].map((reference) => resolveAsset(reference, folder, has));
      const id = element.getAttribute(COMPOSITION_ATTRIBUTES.editId) ?? element.id;
      if (original?.found && derived && derived.path !== original.path)
        found.derived.push({ from: original.path, page: path, id, path: derived.path });
    }
    const scene = sceneOf(element, path, has);
    if (scene) found.texts.push(scene);
  }
  return found;
}

const sceneOf = (element: HtmlElement, path: ProjectPath, has: (path: ProjectPath) => boolean) =>
  element.getAttribute(COMPOSITION_ATTRIBUTES.compositionSrc) ? scenePathOf(element, path, has) : null;

/** How often the film names each medium, in the order in which it first does. */
export async function countUses(
  first: ProjectPath,
  read: (path: ProjectPath) => Promise<References | undefined>,
): Promise<{ uses: Map<ProjectPath, number>; restorable: Map<ProjectPath, Restorable[]> }> {
  const restorable = new Map<ProjectPath, Restorable[]>();
  const uses = new Map<ProjectPath, number>();
  const texts = new Set([first]);
  // The set grows while it is walked.
  for (const path of texts) {
    const found = await read(path);
    for (const text of found?.texts ?? []) texts.add(text);
    for (const medium of found?.media ?? []) uses.set(medium, (uses.get(medium) ?? 0) + 1);
    for (const { from, ...one } of found?.derived ?? []) restorable.set(from, [...(restorable.get(from) ?? []), one]);
  }
  return { uses, restorable };
}
