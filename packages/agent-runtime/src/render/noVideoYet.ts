/*
 * Tells whether a project is still empty: any `.html` under `compositions` settles it at once,
 * otherwise the composition root in `index.html` decides.
 */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

/** A project as it begins: its film shows nothing yet, and no scene has been written. */
export async function noVideoYet(project: Folder): Promise<boolean> {
  const scenes = await readdir(join(project, 'compositions'), { recursive: true }).catch(() => []);
  if (scenes.some((name) => name.endsWith('.html'))) return false;
  const html = await readInside(project, 'index.html').catch(() => undefined);
  // An `index.html` that cannot be read counts as no video.
  if (!html) return true;
  const root = new HtmlDocument(html.toString('utf8')).querySelector(`[${ATTRIBUTE.compositionId}]`);
  // Line breaks inside the root still count as empty; a page without a root does not.
  return root !== null && root.children.length === 0 && !root.textContent.trim();
}
