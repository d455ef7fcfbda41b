import { COMPOSITION_ATTRIBUTES } from '@vantora/core/contract/names.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { listFiles } from '../files/projectFiles.ts';
import type { FileHistory } from '../history/fileHistory.ts';

const countIds = (html: string) => html.match(/\bdata-vna-id=/g)?.length ?? 0;

/**
 * Gives a page's elements the ids by which edits find them, and writes them down unless somebody changed the file
 * meanwhile. Answers the page with its ids, also where they cannot be written; null for no file.
 */
export async function stampFileVnaIds(
  project: Folder,
  path: ProjectPath,
  { write = true } = {},
): Promise<string | null> {
  try {
    const bytes = await unlessMissing(readInside(project, path));
    if (!bytes) return null;
    const html = bytes.toString('utf8');
    const stamped = assignEditIds(html);
    if (!write || countIds(stamped) <= countIds(html)) return stamped;
    const isUnchanged = (await readInside(project, path)).equals(bytes);
    if (isUnchanged) await writeInside(project, path, stamped).catch(() => undefined);
    return stamped;
  } catch (failure) {
    noteError(failure, 'stampFileVnaIds');
    return null;
  }
}

/** All pages of a project that hold a composition. The ids are no step of its history. */
export async function stampProject(project: Folder, history: FileHistory | undefined): Promise<void> {
  for (const { path } of await listFiles(project)) {
    if (!/\.html?$/i.test(path)) continue;
    const html = (await unlessMissing(readInside(project, path)))?.toString('utf8') ?? '';
    if (!html.includes(COMPOSITION_ATTRIBUTES.compositionId) || countIds(assignEditIds(html)) <= countIds(html))
      continue;
    const stamp = () => stampFileVnaIds(project, path);
    await (history ? history.amend(path, stamp) : stamp());
  }
}
