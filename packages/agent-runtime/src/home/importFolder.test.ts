/*
 * Runs real imports on folders made for each test and compares the project list and the disk
 * before and after. The first two tests follow one import to its end, from scan through the added
 * or kept record to the undo. They show that a newly added project can be taken back, while one
 * that was found again stays. The last test collects refusals and checks the sentence of each.
 */
import { cp, readdir, rename, stat, symlink } from 'node:fs/promises';
import { expect, test } from 'vitest';

import { checkDroppedFolder } from '../projects/droppedFolder.ts';
import { folderMarkOf } from './folderFacts.ts';
import { filesBelow, makeHome } from './home.testkit.ts';

test('an import lists projects where they lie, and taking it back leaves every file as it was', async () => {
  // The inner project lies within another, so the import below names only the two outer films.
  // Both are called Film, and the second gets a number.
  const { at, imports, listed, project, write } = await makeHome();
  for (const path of ['work/a/Film', 'work/b/Film', 'work/b/Film/inner', 'work/Broken']) await project(path);
  // An array parses as JSON but is not an object, so Broken is skipped with a reason and the
  // others are still imported.
  await write({ 'work/Broken/meta.json': '[]', 'work/a/Film/.vantora/share.json': '{}' });
  // Taken before the import, because the import sets share.json aside; the comparison at the end
  // proves that the undo put it back.
  const before = await filesBelow(at('work'));

  const { imported, skipped } = await imports.importFolder(at('work'));
  expect(imported.map(({ name }) => name)).toEqual(['Film', 'Film 2']);
  expect(skipped).toMatchObject([{ name: 'Broken', reason: 'meta.json is not a JSON object.' }]);
  expect(await readdir(at('work/a/Film/.vantora'))).not.toContain('share.json');

  // The link lies outside work, so it does not disturb the final comparison of files.
  await symlink(at('work/a/Film'), at('link'));
  expect(await imports.homePathOf(at('link'))).toBe(at('work/a/Film'));

  // An id that this run did not hand out is passed over: it is neither removed nor counted in
  // stayed.
  const answer = await imports.undoImport([...imported.map(({ importId }) => importId), 'of an earlier launch']);
  expect(answer).toEqual({ removed: [at('work/a/Film'), at('work/b/Film')], stayed: 0 });
  expect([await listed(), await filesBelow(at('work'))]).toEqual([[], before]);
});

test('a project that was moved takes its old place in the list and stays shared; a copy of it does neither', async () => {
  const { at, imports, project, recents, write } = await makeHome();
  const path = await project('Videos/Vantora/Boat', { listed: true });
  await write({ 'Videos/Vantora/Boat/.vantora/share.json': '{}' });
  const facts = await stat(path);
  // Renaming keeps a folder's identity on its device, while a copy gets its own. With both facts
  // in the record, the import can tell the moved folder from its copy.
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
  // A project found again keeps its share.json; only a newly added one has it set aside.
  expect(await readdir(at('Boat/.vantora'))).toEqual(['share.json']);
  expect(await imports.undoImport([imported[0]!.importId])).toEqual({ removed: [], stayed: 1 });
});

test('what is not one project, or no folder to give an agent, is told in a sentence', async () => {
  const { at, home, imports, project, root, write } = await makeHome();
  const film = await project('two/a');
  await project('two/b');
  await write({ 'none/notes.txt': '' });
  // Each case is a function, so its promise starts only when the loop awaits it and no rejection
  // goes unhandled.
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
