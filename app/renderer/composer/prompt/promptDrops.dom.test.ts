/*
 * Runs droppedTokens on made-up drops against a faked desktop, and checks which references come
 * out and how many notices appear. In each row a closing slash marks a folder. The row with a
 * plain folder also checks the count of its entries and what promptFiles makes of it.
 */
import { renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useNoticeStack } from '../../frame/notices/noticeStore.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { fakeDesktop } from '../desktop.testkit.ts';
import { promptFiles } from '../references/promptFiles.ts';
import { referencesIn } from '../references/promptReference.ts';
import { droppedTokens } from './promptDrops.ts';

/**
 * A directory reader gives its entries in batches until one is empty, so the second batch is the
 * end.
 */
function readerOf(names: string[]) {
  const batches = [names, []];
  return { readEntries: (take: (entries: object[]) => void) => take(batches.shift()!.map((name) => ({ name }))) };
}

/** As another program hands them over: a folder is a file like any other, but for its entry. */
function drop(names: string[]): DataTransfer {
  const items = names.map((name) => ({
    getAsFile: () => new File([''], name.replace('/', '')),
    webkitGetAsEntry: () => ({ isDirectory: name.endsWith('/'), createReader: () => readerOf(['.git', 'a.md', 'b']) }),
  }));
  return { types: ['Files'], items } as unknown as DataTransfer;
}

test.each([
  { why: 'a folder is for the agent to read', names: ['Notes/'], becomes: ['folder'], refusals: 0 },
  { why: 'the folder of a film is that film', names: ['Ferry/'], becomes: ['project'], refusals: 0 },
  { why: 'a file without an ending is a file', names: ['LICENSE', 'a.mp4'], becomes: ['file', 'file'], refusals: 0 },
  { why: 'a folder that lies nowhere stops the whole drop', names: ['Zipped/', 'a.mp4'], becomes: [], refusals: 1 },
])('$why', async ({ becomes, names, refusals }) => {
  // Only "Zipped" gets an empty path, which is how a folder that lies nowhere is told.
  fakeDesktop({
    projects: { list: async () => [{ path: '/home/ada/Ferry', name: 'Ferry', openedAt: '' }], reveal() {} },
    assets: { pathOf: async ({ name }: File) => (name === 'Zipped' ? '' : `/home/ada/${name}`) },
  });
  // Must come before the drop: "Ferry" is known as a film only by its path in this list.
  await refreshProjects();
  // Counted beforehand, so that only notices from this drop matter.
  const notices = renderHook(useNoticeStack).result.current.notices.length;
  const words = (await droppedTokens(drop(names), null)).join(' ');
  expect(referencesIn(words).map(({ t }) => t)).toEqual(becomes);
  expect(renderHook(useNoticeStack).result.current.notices).toHaveLength(notices + refusals);
  if (becomes[0] !== 'folder') return;
  // Of the three entries ".git" is hidden and not counted, which leaves "a.md" and "b".
  expect(referencesIn(words)).toMatchObject([{ entries: 2 }]);
  expect(promptFiles(words)).toEqual([
    { path: 'reference:/home/ada/Notes', kind: 'folder', name: 'Notes', readOnly: true },
  ]);
});
