/*
 * Checks what a project's record keeps when `relinkProject` gives it another folder. The same
 * folder under a new path stays `made`, while a different folder loses that and gets
 * `importedFrom` instead.
 */
import { rename, rm, stat } from 'node:fs/promises';
import { expect, test } from 'vitest';

import { folderMarkOf } from './folderFacts.ts';
import { makeHome } from './list.testkit.ts';
import { relinkProject } from './relink.ts';

test('a lost project is the person’s own only in the very folder that the app has made', async () => {
  const { at, project, recents, root, write } = await makeHome();
  const lost = await project('Films/Boat', { listed: true });
  // Taken before the rename, so that the record holds a mark to compare the found folder with.
  const folderMark = folderMarkOf(await stat(lost));
  await recents.changeRecord(lost, (record) => ({ ...record, made: true, folderMark }));
  const relink = (path: string, to: string) => relinkProject(path, to, { ownFolders: [root], recents });

  const [moved, other] = [at('Boat'), await project('Downloads/Boat')];
  await rename(lost, moved);
  await write({ 'notes.txt': '' });
  await expect(relink(lost, at('notes.txt'))).rejects.toThrow('notes.txt is a file.');
  await relink(lost, moved);
  expect(await recents.find(moved)).toMatchObject({ made: true, name: 'Boat' });
  // The recorded folder has to be gone first: `relinkProject` refuses while it can still be
  // reached.
  await rm(moved, { recursive: true });
  await relink(moved, other);
  const record = await recents.find(other);
  expect([record?.made, record?.importedFrom]).toEqual([undefined, other]);
});
