/*
 * Tests that the import queue takes in folders added while it runs and ends with a single notice.
 * Promises settled by hand hold the fake desktop at chosen points, so that folders can be added
 * during an import and again during the reading of the list.
 */
import type { ImportProgress } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { act, renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { useNoticeStack } from '../../frame/notices/noticeStore.ts';
import { useFound } from './foundStore.ts';
import { importFolders } from './importQueue.ts';

/**
 * The progress of a folder that holds one project: "/a" gives the name and the import id "a".
 */
const imported = (sourcePath: string): ImportProgress => {
  const name = sourcePath.slice(1);
  const one = { path: sourcePath, name, openedAt: '', importedFrom: sourcePath, importId: name };
  return { sourcePath, result: { imported: [one], skipped: [], truncated: false, passedOver: [], media: null } };
};
const later = () => {
  let go = () => {};
  // A promise runs its function at once, so `go` is already the settling function when it is
  // returned.
  const done = new Promise<void>((settle) => (go = settle));
  return { done, go };
};
afterEach(() => vi.unstubAllGlobals());

test('folders that come while others are imported, or while the list is read after them, join that import', async () => {
  const [first, listed] = [later(), later()];
  const call = vi.fn(async (folders: string[]) => {
    if (folders.includes('/a')) await first.done;
    // Fails the whole call, so "/b" and "/c" of the same batch are refused along with "/gone".
    if (folders.includes('/gone')) throw new Error('The drive is away.');
    return folders.map(imported);
  });
  const list = vi.fn(async () => []);
  // Only the first reading of the list waits; later ones answer at once.
  list.mockImplementationOnce(() => listed.done.then(() => []));
  vi.stubGlobal('desktop', { projects: { importFolders: call, list, onImportProgress: () => () => {} } });
  const notices = renderHook(useNoticeStack).result;

  await act(async () => {
    const whole = importFolders(['/a']);
    // Returns without waiting for the import, since "/a" is still held and "/b" merely joins the
    // queue.
    await importFolders(['/b']);
    expect(useFound.getState().landing).toEqual(['/a', '/b']);
    first.go();
    // Once the list is being read, the first batch is over and the second has not been cut, which
    // is the moment the next folders must still catch.
    await vi.waitFor(() => expect(list).toHaveBeenCalled(), 60_000);
    await importFolders(['/gone', '/c']);
    listed.go();
    await whole;
  });
  // Each call has one argument, an array of folders; flattening one level leaves one array per
  // batch.
  expect(call.mock.calls.flat()).toEqual([['/a'], ['/b', '/gone', '/c']]);
  expect(useFound.getState()).toMatchObject({ landing: [], refused: { '/gone': 'The drive is away.' } });
  expect(notices.current.notices).toHaveLength(1);
});

test('one note tells what came in, and what of the same folder did not', async () => {
  const whole = imported('/films').result!;
  const skipped = [{ sourcePath: '/films/b', name: 'Harbour', reason: 'It is open in another app.' }];
  const result = { ...whole, skipped, passedOver: ['Photos.photoslibrary'] };
  // Both folders give the same result, so there are two imported and two skipped projects, while
  // the repeated reason and the repeated library name are told once.
  const call = async (folders: string[]) => folders.map((sourcePath) => ({ sourcePath, result }));
  vi.stubGlobal('desktop', {
    projects: { importFolders: call, list: async () => [], onImportProgress: () => () => {} },
  });
  const notices = renderHook(useNoticeStack).result;
  await act(() => importFolders(['/films', '/films-2']));
  expect(JSON.stringify(notices.current.notices)).toContain(
    'Imported 2 projects. 2 others were left out. It is open in another app. Not looked into: Photos.photoslibrary.',
  );
});
