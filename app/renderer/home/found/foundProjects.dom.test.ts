/*
 * Follows three found folders through one import: "/a" comes in, "/b" fails and "/c" is not agreed
 * to. The stores are the real ones and only the desktop is faked, so the test also covers how the
 * search, the queue and the recent list work together.
 */
import type { FoundProjects, ImportProgress } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { followFound, importFound, useNotImported } from './foundProjects.ts';
import { useFound } from './foundStore.ts';

test('only what the person agreed to is imported; what fails says why and is offered again', async () => {
  const found = ['/a', '/b', '/c'].map((sourcePath) => ({
    sourcePath,
    name: sourcePath,
    shown: sourcePath,
    place: '',
  }));
  const search = { projects: found, looking: false, unsearched: [], refused: [] } as unknown as FoundProjects;
  const listed: object[] = [];
  const importFolders = vi.fn(async (folders: string[]): Promise<ImportProgress[]> => {
    // Checked during the call, because the folders are landing only while the import runs;
    // afterwards the list is empty again.
    expect(useFound.getState().landing).toEqual(folders);
    // What is added here reaches the recent list through `list`, which the queue reads after the
    // batch.
    listed.push({ path: '/a', importedFrom: '/a', name: 'a', openedAt: '' });
    const result = {
      imported: [{ name: 'a', importId: '1' }],
      skipped: [],
    } as unknown as ImportProgress['result'] & {};
    return [
      { sourcePath: '/a', result },
      { sourcePath: '/b', error: 'Its drive is away.' },
    ];
  });
  const projects = {
    onFound: () => () => {},
    onFreed: (hear: typeof tellFreed) => {
      tellFreed = hear;
      return () => {};
    },
    onImportProgress: () => () => {},
    search: async () => search,
    confirmFound: async () => ['/a', '/b'],
    importFolders,
    list: async () => [...listed],
  };
  // May be declared after the object that assigns it, since `onFreed` is first called by
  // followFound further down.
  let tellFreed: (freed: { path: string }) => void = () => {};
  vi.stubGlobal('desktop', { projects });
  followFound();
  await refreshProjects();
  await importFound(['/a', '/b', '/c']);

  expect(importFolders).toHaveBeenCalledExactlyOnceWith(['/a', '/b']);
  expect(useFound.getState()).toMatchObject({ landing: [], refused: { '/b': 'Its drive is away.' } });
  // "/a" is now known by its `importedFrom`, while the failed and the unconfirmed folder are still
  // offered.
  expect(renderHook(useNotImported).result.current.map(({ sourcePath }) => sourcePath)).toEqual(['/b', '/c']);
  // A freed folder is dropped from the search result, so it is no longer offered although it was
  // never imported.
  tellFreed({ path: '/c' });
  expect(renderHook(useNotImported).result.current.map(({ sourcePath }) => sourcePath)).toEqual(['/b']);
});
