/*
 * Runs imports, their undoing and the finding of moved projects against real folders on disk, so
 * that files, list records and the journal can be compared before and after. Each test makes a
 * home of its own, lays out folders with `project` and `write`, calls the imports, then looks at
 * the answer, the list or the disk. The crash test builds a second set of imports around the same
 * notes and list, so that one set can stop halfway and the other can tidy up after it.
 */
import { cp, readFile, readdir, rename, stat, symlink } from 'node:fs/promises';
import { expect, test } from 'vitest';

import { checkDroppedFolder } from '../droppedFolder.ts';
import { folderMarkOf } from '../list/folderFacts.ts';
import { createFolderReads } from '../list/folderReads.ts';
import { filesBelow, makeHome } from '../list/list.testkit.ts';
import { inHomeTurn } from '../list/homeTurn.ts';
import { createImports } from './importFolder.ts';

test('an import lists projects where they lie, and taking it back leaves every file as it was', async () => {
  const { at, imports, listed, project, write } = await makeHome();
  // The search goes through `a` before `b`, so the first `Film` keeps its name and the second
  // becomes `Film 2`. `inner` appears in no answer, because the search does not go below a folder
  // that is a project itself.
  for (const path of ['work/a/Film', 'work/b/Film', 'work/b/Film/inner', 'work/Broken']) await project(path);
  await write({ 'work/Broken/meta.json': '[]', 'work/a/Film/.vantora/share.json': '{}' });
  const before = await filesBelow(at('work'));

  const { imported, skipped } = await imports.importFolder(at('work'));
  expect(imported.map(({ name }) => name)).toEqual(['Film', 'Film 2']);
  expect(skipped).toMatchObject([{ name: 'Broken', reason: 'meta.json is not a JSON object.' }]);
  expect(await readdir(at('work/a/Film/.vantora'))).not.toContain('share.json');

  await symlink(at('work/a/Film'), at('link'));
  expect(await imports.homePathOf(at('link'))).toBe(at('work/a/Film'));

  // The last id belongs to no import of this run: it is passed over without an error and does not
  // count in `stayed`.
  const answer = await imports.undoImport([...imported.map(({ importId }) => importId), 'of an earlier launch']);
  expect(answer).toEqual({ removed: [at('work/a/Film'), at('work/b/Film')], stayed: 0 });
  expect([await listed(), await filesBelow(at('work'))]).toEqual([[], before]);
});

test.each([
  { why: 'before the list had it, gets its bindings back', isListed: false },
  { why: 'after the list had it, keeps them aside', isListed: true },
])('an import that a crash cut off $why', async ({ isListed }) => {
  const { at, data, imports, notes, project, recents, write } = await makeHome();
  const path = await project('Film');
  await write({ 'Film/.vantora/share.json': '{}' });
  let journal = '';
  const cutOff = createImports({
    notes,
    reads: createFolderReads(),
    ownFolders: () => [],
    whileFree: async () => {},
    onMoved: async () => {},
    recents: {
      ...recents,
      // A merge that never ends acts as the crash: `withBindings` hangs in its `try`, so its
      // `finally` neither brings the bindings back nor strikes the note. With `isListed` the real
      // merge runs first, which puts the cut after the record instead of before it.
      async merge(...change) {
        if (isListed) await recents.merge(...change);
        journal = await readFile(`${data}/moves.json`, 'utf8');
        return new Promise(() => {});
      },
    },
  });
  // As the one turn's own work: what never ends must not keep the turn.
  await inHomeTurn('import', async () => {
    void cutOff.importFolder(path);
    await expect.poll(() => journal).toContain('bindings');
  });
  // Does what the next launch does with the note left behind: the list alone decides whether the
  // bindings return.
  await imports.settle();
  expect(await readdir(at('Film/.vantora'))).toEqual([isListed ? expect.stringContaining('set-aside') : 'share.json']);
  expect(await readdir(data)).not.toContain('moves.json');
});

test('a folder of media instead of a project is told as such; a preview changes nothing', async () => {
  const { at, imports, listed, project, write } = await makeHome();
  // `2.MOV` counts despite its capitals and `notes.txt` does not count, which makes two videos and
  // one image.
  await write({ 'card/1.mp4': '', 'card/2.MOV': '', 'card/a.jpg': '', 'card/notes.txt': '' });
  await project('work/Film');
  expect((await imports.importFolder(at('card'))).media).toEqual({
    folder: at('card'),
    counts: { video: 2, image: 1 },
  });
  expect(await imports.preview(at('card/1.mp4'))).toMatchObject({ isDirectory: false, projects: [], media: null });
  expect(await imports.preview(at('work'))).toMatchObject({ projects: [{ at: 'new', name: 'Film' }], media: null });
  expect(await listed()).toEqual([]);
});

test('a project that was moved takes its old place in the list and stays shared; a copy of it does neither', async () => {
  const { at, imports, project, recents, write } = await makeHome();
  const path = await project('Videos/Vantora/Boat', { listed: true });
  await write({ 'Videos/Vantora/Boat/.vantora/share.json': '{}' });
  const facts = await stat(path);
  // Taken before the copy and the move: a renamed folder keeps its mark, while a copy is a new
  // folder with another.
  const known = { pinned: true, folderMark: folderMarkOf(facts), folderDevice: facts.dev };
  await recents.changeRecord(path, (record) => ({ ...record, ...known }));
  await cp(path, at('copies/Boat'), { recursive: true });
  await rename(path, at('Boat'));

  const { imported } = await imports.importFolder(at('Boat'));
  await imports.importFolder(at('copies'));
  const records = (await recents.read()).map(({ name, pinned, importedFrom }) => [name, pinned, importedFrom]);
  expect(records).toEqual([
    ['Boat 2', undefined, at('copies/Boat')],
    ['Boat', true, undefined],
  ]);
  expect(await readdir(at('Boat/.vantora'))).toEqual(['share.json']);
  // This import only gave a known record its new path, so undoing it must not take the project off
  // the list.
  expect(await imports.undoImport([imported[0]!.importId])).toEqual({ removed: [], stayed: 1 });
});

test('what is not one project, or no folder to give an agent, is told in a sentence', async () => {
  const { at, home, imports, project, root, write } = await makeHome();
  const film = await project('two/a');
  await project('two/b');
  await write({ 'none/notes.txt': '' });
  // Functions instead of promises, so that a call starts when its turn comes and no rejection goes
  // unhandled while an earlier case is awaited.
  const cases: [() => Promise<unknown>, string][] = [
    [() => imports.homePathOf(at('two')), 'holds 2 projects, not one.'],
    [() => imports.homePathOf(at('none')), 'No Vantora project at'],
    [() => imports.homePathOf(root), 'is not a project folder'],
    [() => imports.homePathOf(at('gone')), 'Nothing is at'],
    [() => imports.importFolder(at('gone')), 'The folder "gone" is no longer there.'],
    [() => checkDroppedFolder(film, film), '"a" is already part of this project'],
    [() => checkDroppedFolder(home, film), 'holds this project'],
    [() => checkDroppedFolder(at('none/notes.txt'), film), 'is gone or is not a folder now'],
  ];
  for (const [ask, sentence] of cases) await expect(ask()).rejects.toThrow(sentence);
});
