/*
 * Builds one page out of a film and the scene files its hosts point to. mountIn walks the hosts
 * depth first, takes each scene from a cache that loadScene fills, and puts a clone of its root
 * into the host. numberIds runs once the whole tree stands, because it counts the ids of the
 * finished page, and the two renaming passes follow it. A file that is missing, empty or without a
 * composition becomes a text in problems, and its host is skipped.
 */
import type { HtmlDocument, HtmlElement } from '@vantora/parsers/html/document.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { HOST_COMPOSITION_ID_ATTR, MOUNT_ATTR, ORIGINAL_COMPOSITION_ID_ATTR, PAGE_GLOBALS } from '../marks.ts';
import { withSharedIds } from '../source/shareStyles.ts';
import { fileOfAddress, folderOf, PROJECT, scenePathOf } from '../references/projectPaths.ts';
import { rebaseReferences, type Rebase } from '../references/rebaseReferences.ts';
import { readSheet } from './cssImports.ts';
import { renameSharedIds } from './renameIds.ts';
import { renameSharedKeyframes } from './renameKeyframes.ts';
import type { RenderBudget } from './renderBudget.ts';
import { readScene, type Mount, type Scene } from './scene.ts';
import { kindOfScript } from '../contract/kindOfScript.ts';

interface Parts {
  path: string;
  readText: (path: string) => Promise<string | null>;
  /** What is done to the text of a page before it is taken apart. */
  prepare: (html: string, path: string) => Promise<string>;
  has?: (path: string) => boolean;
  budget: RenderBudget;
}

/** Puts every sub-composition into its host, those inside sub-compositions too. */
export async function mountScenes(page: HtmlDocument, parts: Parts): Promise<{ mounts: Mount[]; problems: string[] }> {
  const scenes = new Map<string, Promise<Scene | string>>();
  const mounts: Mount[] = [];
  const problems: string[] = [];

  const sceneOf = (file: string, askedId: string | null) => {
    // The asked id is part of the key because readScene gets it too, so one file asked for under
    // two ids gives two scenes.
    const key = `${file}\n${askedId ?? ''}`;
    const known = scenes.get(key) ?? loadScene(file, askedId, parts);
    // The promise itself is kept, so a file is read once and its mounts share one Scene object, by
    // which scripts and styles are grouped later.
    scenes.set(key, known);
    return known;
  };

  const mountIn = async (within: HtmlElement, chain: string[]): Promise<void> => {
    for (const host of within.querySelectorAll(`[${ATTRIBUTE.compositionSrc}]`)) {
      const source = host.getAttribute(ATTRIBUTE.compositionSrc)!;
      // An address is resolved from the file that holds the host, the last in the chain. The chain
      // starts with the page's own path, so it is never empty.
      const file = scenePathOf(source, chain.at(-1)!, parts.has) ?? source;
      // The chain holds only the files around this host. With index, a and b in it, a host in b
      // that asks for a is refused, while two hosts side by side may both show a.
      if (chain.includes(file)) {
        problems.push(`${file} mounts itself, so it is left out there.`);
        continue;
      }
      const askedId = host.getAttribute(ATTRIBUTE.compositionId)?.trim() ?? null;
      const scene = await sceneOf(file, askedId);
      if (typeof scene === 'string') {
        problems.push(scene);
        continue;
      }
      // Charged for each mount, though the file is loaded once, since every clone adds its
      // elements to the page.
      parts.budget.charge(file, scene.bytes);
      parts.budget.chargeElements(file, scene.elementCount);
      // The scene's root stays an unfilled template; hosts are filled and ids changed in the clone
      // alone.
      const root = scene.root.clone();
      // The runtime id is provisional until numberIds has run.
      mounts.push({ scene, root, runtimeId: scene.compositionId, ids: {} });
      prepareHost(host, root, scene);
      await mountIn(root, [...chain, file]);
    }
  };
  await mountIn(page.documentElement, [parts.path]);
  numberIds(page, mounts);
  renameSharedIds(page, mounts);
  renameSharedKeyframes(page, mounts);
  // Several hosts of one broken file report the same text, which is told once.
  return { mounts, problems: [...new Set(problems)] };
}

async function loadScene(
  file: string,
  askedId: string | null,
  { readText, prepare, has, budget }: Parts,
): Promise<Scene | string> {
  const text = await readText(file);
  if (text === null) return `The scene ${file} is missing.`;
  if (text.trim() === '') return `The scene ${file} is empty.`;
  const scene = readScene(file, await prepare(text, file), askedId);
  if (!scene) return `The scene ${file} has no element with data-composition-id, so there is nothing to show.`;

  // References are written from the scene's folder, but the markup ends up in a page that reads
  // them from the project's root.
  const rebase: Rebase = { from: folderOf(file), to: PROJECT, has };
  rebaseReferences(scene.root, rebase);
  for (const script of scene.scripts) {
    const address = script.getAttribute('src')?.trim();
    const isClassic = address !== undefined && kindOfScript(script) === 'classic';
    const own = isClassic ? await readTimelineFile(address, rebase, readText) : null;
    // Without src the script counts as an inline one, which addMountScripts runs for each mount.
    // With src it is declared once for the page.
    if (own !== null) {
      script.removeAttribute('src');
      script.textContent = own;
      budget.chargeGenerated('scripts', own.length);
    }
    // What it names, it names from the page that it runs in.
    rebaseReferences(script, rebase);
  }
  const sheets = { readText, to: rebase.to, has };
  for (const sheet of scene.sheets) {
    const css = await readSheet(sheet, file, sheets);
    // A sheet that could not be read keeps its href, and addMountStyles then links to it.
    if (css === null) continue;
    sheet.removeAttribute('href');
    sheet.textContent = withSharedIds(css, scene.root);
  }
  return scene;
}

/** A file that builds the scene's timeline has to run for each mount, as a script in the scene would. Others run once. */
async function readTimelineFile(
  address: string,
  { from: folder, has }: Rebase,
  readText: Parts['readText'],
): Promise<string | null> {
  const file = fileOfAddress(address, { folder, has });
  const text = !file || file.path.endsWith('.min.js') ? null : await readText(file.path);
  // A file that never mentions the timelines stays a file. In one taken in, "</script" becomes
  // "<\/script", which means the same in a JavaScript string but does not end the element.
  return text?.includes(PAGE_GLOBALS.timelines) ? text.replaceAll(/<(?=\/script|!--)/gi, '<\\') : null;
}

function prepareHost(host: HtmlElement, root: HtmlElement, { path: file, seconds }: Scene): void {
  const hostId = host.getAttribute(ATTRIBUTE.compositionId);
  if (hostId !== null) host.setAttribute(HOST_COMPOSITION_ID_ATTR, hostId);
  // Only the root may carry the id from here on. If the host kept it, numberIds would count "card"
  // twice for a single mount and number it without need.
  host.removeAttribute(ATTRIBUTE.compositionId);
  host.childNodes = [];
  host.append(root);
  // The host alone says when; a file's own start serves to play it by itself.
  root.removeAttribute(ATTRIBUTE.start);
  // The scene's length is only a fallback: a duration or derived end on the host wins, and null
  // leaves the host without one.
  if (seconds !== null && !host.hasAttribute(ATTRIBUTE.duration) && !host.hasAttribute(ATTRIBUTE.derivedEnd)) {
    host.setAttribute(ATTRIBUTE.duration, String(seconds));
  }
  // The selector that addMountStyles scopes the scene's rules with looks for this attribute.
  root.setAttribute(ATTRIBUTE.compositionFile, file);
}

/** Mounted roots that share an id are numbered, so that each has a timeline of its own. */
function numberIds(page: HtmlDocument, mounts: Mount[]): void {
  // Ids of the film's own compositions count too, so a mount that shares one with the page is
  // numbered while the page's keeps its name.
  const taken = new Map<string, number>();
  for (const root of page.querySelectorAll(`[${ATTRIBUTE.compositionId}]`)) {
    const id = root.getAttribute(ATTRIBUTE.compositionId)!.trim();
    taken.set(id, (taken.get(id) ?? 0) + 1);
  }
  const numbers = new Map<string, number>();
  for (const mount of mounts) {
    const id = mount.scene.compositionId;
    if (taken.get(id)! > 1) {
      let number = numbers.get(id) ?? 0;
      // Numbers already in use are passed over. With two mounts of "card" and a composition called
      // "card-1" in the page, the mounts become "card-2" and "card-3".
      do number += 1;
      while (taken.has(`${id}-${number}`));
      numbers.set(id, number);
      mount.runtimeId = `${id}-${number}`;
      mount.root.setAttribute(ORIGINAL_COMPOSITION_ID_ATTR, id);
    } else mount.root.removeAttribute(ORIGINAL_COMPOSITION_ID_ATTR); // from a page that was once compiled
    mount.root.setAttribute(ATTRIBUTE.compositionId, mount.runtimeId);
    mount.root.parentElement?.setAttribute(MOUNT_ATTR, mount.runtimeId);
  }
}
