/*
 * Checks the list's folders, the person's own order and Undo on the real store, without drawing
 * the list. Paths double as project names, and Undo is run from the newest notice.
 */
import { renderHook } from '@testing-library/react';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { beforeEach, expect, test, vi } from 'vitest';
import { useNoticeStack } from '../../frame/notices/noticeStore.ts';
import {
  deleteFolder,
  folderOf,
  listViewByPath,
  makeFolder,
  placeBefore,
  putIntoFolder,
  useListView,
} from './listView.ts';
import { moveToFolder, moveToNewFolder } from './moveToFolder.ts';
import { sortProjects } from './sortProjects.ts';

const project = (path: string) => ({ path, name: path, openedAt: '2026-01-01' }) as RecentProject;

// The store is shared by the tests, so folders left by one would change the names and ids seen in
// the next.
beforeEach(() => useListView.setState({ folders: [], sort: { by: 'recent', custom: [] } }));

test('a project is in one folder at most, follows its own folder, and is there again when a deleted folder comes back', () => {
  const [ferries, kiln] = [makeFolder(), makeFolder()];
  putIntoFolder('/a', ferries);
  putIntoFolder('/b', ferries);
  // One pass over the folders adds the project to the second and takes it out of the first.
  putIntoFolder('/a', kiln);
  expect(useListView.getState().folders.map(({ name, paths }) => [name, paths])).toEqual([
    ['New folder', ['/b']],
    ['New folder 2', ['/a']],
  ]);
  listViewByPath.move('/a', project('/moved'));
  expect(folderOf('/moved')?.id).toBe(kiln);

  const bringBack = deleteFolder(ferries);
  expect(folderOf('/b')).toBeUndefined();
  bringBack();
  // Bringing back twice must not double the folder: the second call finds its id in the list and
  // stops.
  bringBack();
  expect(useListView.getState().folders.map(({ id }) => id)).toEqual([ferries, kiln]);
  expect(folderOf('/b')?.id).toBe(ferries);
});

test('the person’s own order begins as the list stands; what is new comes first', () => {
  // `/c` leaves the shown order and goes in at the index of `/a`, which gives `/c`, `/a`, `/b`.
  // `/new` has no place there, counts as -1 and so comes first.
  placeBefore('/c', '/a', ['/a', '/b', '/c']);
  const { sort } = useListView.getState();
  const all = ['/a', '/b', '/c', '/new'].map(project);
  expect(sortProjects(all, sort).map(({ path }) => path)).toEqual(['/new', '/c', '/a', '/b']);
});

test('Undo puts a project back, and takes the folder that was made for it only while nobody has used it', () => {
  const undo = () => {
    const { action } = renderHook(useNoticeStack).result.current.notices.at(-1)!;
    action!.run(vi.fn());
  };
  const names = () => useListView.getState().folders.map(({ name, paths }) => `${name}: ${paths}`);
  moveToNewFolder('/a');
  expect(names()).toEqual(['New folder: /a']);
  undo();
  expect(names()).toEqual([]);

  moveToNewFolder('/a');
  moveToFolder('/b', folderOf('/a')!.id);
  // `/b` is already in that folder, so this shows no notice. If it did, its Undo would put `/b`
  // back into the same folder and the check below would fail.
  moveToFolder('/b', folderOf('/a')!.id);
  undo();
  expect(names()).toEqual(['New folder: /a']);
  // Leaves the folder empty but there, so Undo can find it by its id.
  moveToFolder('/a', null);
  undo();
  expect(names()).toEqual(['New folder: /a']);
});
