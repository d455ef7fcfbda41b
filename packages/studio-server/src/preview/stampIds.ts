import { assignEditIds } from '@vantora/core/source/editIds.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

const countIds = (html: string) => html.match(/\bdata-vna-id=/g)?.length ?? 0;

/**
 * Gives a page's elements the ids by which edits find them, and writes them down unless somebody changed the file
 * meanwhile. Answers the page with its ids, also where they cannot be written; null for no file.
 */
export async function stampFileVnaIds(project: Folder, path: ProjectPath): Promise<string | null> {
  try {
    const html = (await readInside(project, path)).toString('utf8');
    const stamped = assignEditIds(html);
    if (countIds(stamped) <= countIds(html)) return stamped;
    const isUnchanged = (await readInside(project, path)).toString('utf8') === html;
    if (isUnchanged) await writeInside(project, path, stamped).catch(() => undefined);
    return stamped;
  } catch (failure) {
    if ((failure as NodeJS.ErrnoException).code !== 'ENOENT') noteError(failure, 'stampFileVnaIds');
    return null;
  }
}
