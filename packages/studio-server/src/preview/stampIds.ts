import { COMPOSITION_ATTRIBUTES } from '@vantora/core/contract/names.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { listFiles } from '../files/projectFiles.ts';
import type { FileHistory } from '../history/fileHistory.ts';

const kept = 5000;
const countIds = (html: string) => html.match(/\bdata-vna-id=/g)?.length ?? 0;

interface Stamped {
  path: ProjectPath;
  before: Buffer;
  after: string;
}

/** Gives the elements of all compositions the ids by which edits find them. They are no step of the history. */
export function createIdStamps() {
  /** Contents that lack none. */
  const complete = new Set<string>();

  async function stamp(project: Folder, path: ProjectPath): Promise<Stamped | undefined> {
    const before = await unlessMissing(readInside(project, path));
    const hash = before && contentHash(before);
    if (!hash || complete.has(hash)) return undefined;
    const html = before.toString('utf8');
    const after = html.includes(COMPOSITION_ATTRIBUTES.compositionId) ? assignEditIds(html) : html;
    if (countIds(after) > countIds(html)) return { path, before, after };
    complete.add(hash);
    for (const oldest of complete) {
      if (complete.size <= kept) break;
      complete.delete(oldest);
    }
    return undefined;
  }

  /** A page that somebody has changed meanwhile gets its ids next time. */
  async function write(project: Folder, pages: readonly Stamped[]): Promise<void> {
    for (const { path, before, after } of pages)
      if ((await unlessMissing(readInside(project, path)))?.equals(before)) await writeInside(project, path, after);
  }

  return async function stampProject(project: Folder, history: FileHistory | undefined): Promise<void> {
    try {
      const pages: Stamped[] = [];
      for (const { path } of await listFiles(project)) {
        const page = /\.html?$/i.test(path) ? await stamp(project, path) : undefined;
        if (page) pages.push(page);
      }
      if (!pages.length) return;
      const paths = pages.map(({ path }) => path);
      await (history ? history.amend(paths, () => write(project, pages)) : write(project, pages));
    } catch (failure) {
      noteError(failure, 'stampProject'); // the film is shown all the same
    }
  };
}
