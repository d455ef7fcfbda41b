import { COMPOSITION_ATTRIBUTES } from '@vantora/core/contract/names.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { isUtf8 } from 'node:buffer';
import { isLocked, listReadablePaths, unlessBarred } from '../files/projectFiles.ts';
import { readPage } from '../reading/readPage.ts';
import { createRecentlyUsed } from '../media/recentlyUsed.ts';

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
  const complete = createRecentlyUsed<true>({ count: kept });

  async function stamp(path: ProjectPath, before: Buffer): Promise<Stamped | undefined> {
    const hash = contentHash(before);
    if (complete.get(hash)) return undefined;
    const html = before.toString('utf8');
    // Written back as UTF-8, a page of another encoding would lose its letters, in its history too.
    const isComposition = html.includes(COMPOSITION_ATTRIBUTES.compositionId) && isUtf8(before);
    const after = isComposition ? await readPage('withEditIds', html).catch(() => html) : html;
    if (countIds(after) > countIds(html)) return { path, before, after };
    complete.keep(hash, true);
    return undefined;
  }

  /** Nothing where it failed: the film is shown all the same. `amend` keeps the write out of the history's steps. */
  return async function stampProject(
    project: Folder,
    amend: (paths: ProjectPath[], write: () => Promise<unknown>) => Promise<unknown>,
  ): Promise<{ written: ProjectPath[]; pages: number; bytes: number } | undefined> {
    const read = (path: ProjectPath) => unlessBarred(readInside(project, path));
    const done = { written: [] as ProjectPath[], pages: 0, bytes: 0 };
    try {
      const lacking: Stamped[] = [];
      for (const path of await listReadablePaths(project)) {
        const before = /\.html?$/i.test(path) ? await read(path) : undefined;
        if (!before) continue;
        done.pages++;
        done.bytes += before.length;
        const page = await stamp(path, before);
        if (page) lacking.push(page);
      }
      /** A page that somebody has changed meanwhile gets its ids next time. */
      const write = async ({ path, before, after }: Stamped) => {
        if (!(await read(path))?.equals(before)) return;
        if (await isLocked(project, path)) return;
        await writeInside(project, path, after);
        complete.keep(contentHash(after), true);
        done.written.push(path);
      };
      const paths = lacking.map(({ path }) => path);
      if (paths.length) await amend(paths, () => Promise.all(lacking.map(write)));
      return done;
    } catch (failure) {
      noteError(failure, 'stampProject');
      return undefined;
    }
  };
}
