/*
 * Sets up a home folder on disk for one test and builds the list, the move notes, the mover and
 * the imports over it. They share one recents object and one set of notes, so what one part
 * changes in the list the others read. A test makes projects with `project` or `write`, acts
 * through the returned parts and compares the outcome with `listed` or `filesBelow`.
 */
import { liftTimeLimits } from '@vantora/system/lifecycle/timeLimits.testkit.ts';
import { mkdir, mkdtemp, readFile, readdir, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { onTestFinished } from 'vitest';

import { type FolderMoveParts, createFolderMoves } from '../moving/folderMoves.ts';
import { createMoveNotes } from '../moving/moveNotes.ts';
import { createFolderReads } from './folderReads.ts';
import { createImports } from '../importing/importFolder.ts';
import { createProjectMover } from '../moving/projectMover.ts';
import { createRecents } from './recents.ts';

/** A home folder of the test's own, with an empty list of projects. */
export async function makeHome(moveParts: Omit<FolderMoveParts, 'notes'> = {}) {
  liftTimeLimits();
  // The temporary folder can itself be reached through a link. With the real path, `listed` can
  // cut the home folder off by its length.
  const home = await realpath(await mkdtemp(join(tmpdir(), 'home-')));
  onTestFinished(() => rm(home, { recursive: true, force: true }));
  const at = (path: string) => join(home, path);
  const [root, data] = [at('Videos/Vantora'), at('.data')];
  await mkdir(root, { recursive: true });
  const recents = createRecents({ file: () => join(data, 'recents.json'), projectsRoot: () => root });
  // The first read writes the list while `root` is still empty. Without it a later first read
  // would find the projects made there meanwhile and list them unasked.
  await recents.read();
  const notes = createMoveNotes(join(data, 'moves.json'));
  const moves = createFolderMoves({ notes, ...moveParts });
  const busy = new Set<string>();
  // A test holds a project in place by adding its full path to `busy`.
  const whyItStays = async (project: string) => (busy.has(project) ? 'An agent is working.' : undefined);
  const onMoved = async () => {};

  async function write(files: Record<string, string>) {
    for (const [path, text] of Object.entries(files)) {
      await mkdir(dirname(at(path)), { recursive: true });
      await writeFile(at(path), text);
    }
  }

  return {
    home,
    root,
    data,
    at,
    write,
    recents,
    notes,
    moves,
    busy,
    mover: createProjectMover({ recents, moves, whyItStays, onMoved }),
    imports: createImports({
      recents,
      reads: createFolderReads(),
      notes,
      ownFolders: () => [root],
      whileFree: (_path, _at, change) => change().then(() => {}),
      onMoved,
    }),
    async project(path: string, { listed = false } = {}) {
      await write({ [`${path}/index.html`]: `<p>${path}</p>`, [`${path}/meta.json`]: '{}' });
      if (listed) await recents.touch({ path: at(path), name: basename(path), openedAt: new Date().toISOString() });
      return at(path);
    },
    /** Where the list has its projects, from the home folder. */
    listed: async () => (await recents.read()).map(({ path }) => path.slice(home.length + 1)).sort(),
  };
}

/** Every file below a folder with its text. */
export async function filesBelow(folder: string): Promise<Record<string, string>> {
  const names = await readdir(folder, { recursive: true });
  // Folders turn up among the names too; reading one as text fails, and it is told as the word
  // "folder".
  const texts = await Promise.all(names.map((name) => readFile(join(folder, name), 'utf8').catch(() => 'folder')));
  return Object.fromEntries(names.map((name, at) => [name, texts[at]!]));
}
