import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { beforeEach, expect, test } from 'vitest';
import {
  deleteFolder,
  folderOf,
  listViewByPath,
  makeFolder,
  placeBefore,
  putIntoFolder,
  useListView,
} from './listView.ts';
import { sortProjects } from './sortProjects.ts';

const project = (path: string) => ({ path, name: path, openedAt: '2026-01-01' }) as RecentProject;

beforeEach(() => useListView.setState({ folders: [], sort: { by: 'recent', custom: [] } }));

test('a project is in one folder at most, follows its own folder, and is there again when a deleted folder comes back', () => {
  const [ferries, kiln] = [makeFolder(), makeFolder()];
  putIntoFolder('/a', ferries);
  putIntoFolder('/b', ferries);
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
  bringBack();
  expect(useListView.getState().folders.map(({ id }) => id)).toEqual([ferries, kiln]);
  expect(folderOf('/b')?.id).toBe(ferries);
});

test('the person’s own order begins as the list stands; what is new comes first', () => {
  placeBefore('/c', '/a', ['/a', '/b', '/c']);
  const { sort } = useListView.getState();
  const all = ['/a', '/b', '/c', '/new'].map(project);
  expect(sortProjects(all, sort).map(({ path }) => path)).toEqual(['/new', '/c', '/a', '/b']);
});
