import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { blankPage } from '@vantora/core/source/blankPage.ts';
import { inlineScripts } from '@vantora/core/source/timelineScript.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';

export const STARTER_EXPORT_REFUSED = 'This project has no video yet, only its starting title.';

/** Bytes of a page that is more than a beginning. It is asked for as a film opens: a long one must not be read for that. */
const LONG_PAGE = 50_000;

/** A project as it begins: its film shows nothing yet, and no scene has been written. */
export async function noVideoYet(project: Folder): Promise<boolean> {
  const scenes = await readdir(join(project, 'compositions'), { recursive: true }).catch(() => []);
  if (scenes.some((name) => name.endsWith('.html'))) return false;
  const html = await readInside(project, FILM_PAGE).catch(() => undefined);
  if (!html) return false; // something is amiss, which an export tells better
  if (html.length > LONG_PAGE) return false;
  const page = html.toString('utf8');
  const root = parseComposition(page).querySelector(`[${ATTRIBUTE.compositionId}]`);
  const isBare = root !== null && root.children.length === 0 && !root.textContent.trim();
  // A script may draw the whole film into an empty root.
  return isBare && scriptsOf(page) === scriptsOf(blankPage({ name: '' }));
}

const scriptsOf = (html: string) =>
  inlineScripts(html)
    .map(({ text }) => text.replace(/\s+/g, ''))
    .join();
