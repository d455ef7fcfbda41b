import type { ImportProgress } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { act, renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { useNoticeStack } from '../../frame/notices/noticeStore.ts';
import { useFound } from './foundStore.ts';
import { importFolders } from './importQueue.ts';

const imported = (sourcePath: string): ImportProgress => {
  const name = sourcePath.slice(1);
  const one = { path: sourcePath, name, openedAt: '', importedFrom: sourcePath, importId: name };
  return { sourcePath, result: { imported: [one], skipped: [], truncated: false, passedOver: [], media: null } };
};
const later = () => {
  let go = () => {};
  const done = new Promise<void>((settle) => (go = settle));
  return { done, go };
};
afterEach(() => vi.unstubAllGlobals());

test('folders that come while others are imported, or while the list is read after them, join that import', async () => {
  const [first, listed] = [later(), later()];
  const call = vi.fn(async (folders: string[]) => {
    if (folders.includes('/a')) await first.done;
    if (folders.includes('/gone')) throw new Error('The drive is away.');
    return folders.map(imported);
  });
  const list = vi.fn(async () => []);
  list.mockImplementationOnce(() => listed.done.then(() => []));
  vi.stubGlobal('desktop', { projects: { importFolders: call, list, onImportProgress: () => () => {} } });
  const notices = renderHook(useNoticeStack).result;

  await act(async () => {
    const whole = importFolders(['/a']);
    await importFolders(['/b']);
    expect(useFound.getState().landing).toEqual(['/a', '/b']);
    first.go();
    await vi.waitFor(() => expect(list).toHaveBeenCalled(), 60_000);
    await importFolders(['/gone', '/c']);
    listed.go();
    await whole;
  });
  expect(call.mock.calls.flat()).toEqual([['/a'], ['/b', '/gone', '/c']]);
  expect(useFound.getState()).toMatchObject({ landing: [], refused: { '/gone': 'The drive is away.' } });
  expect(notices.current.notices).toHaveLength(1);
});
