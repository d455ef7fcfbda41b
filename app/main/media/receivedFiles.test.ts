/*
 * Runs the list of received files against real files in a temporary folder: two are recorded, then
 * renamed, copied, rewritten and moved, and a second instance has to tell from the list on disk
 * alone which of them still count.
 */
import { copyFileSync, mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createReceivedFiles } from './receivedFiles.ts';

const base = mkdtempSync(join(tmpdir(), 'received-'));
afterAll(() => rmSync(base, { recursive: true }));

test('a received file stays one wherever it goes, until somebody writes it anew', async () => {
  const project = join(base, 'film');
  mkdirSync(join(project, 'refs'), { recursive: true });
  const put = (path: string, text: string) => writeFileSync(join(project, path), text);
  put('refs/a.mp4', 'one');
  put('refs/b.mp4', 'two');
  put('own.mp4', 'six');
  const list = join(base, 'received.jsonl');
  await createReceivedFiles(list).record(project, ['refs/a.mp4', 'refs/b.mp4', 'gone.mp4']);

  renameSync(join(project, 'refs'), join(project, 'clips'));
  copyFileSync(join(project, 'clips/a.mp4'), join(project, 'copy.mp4'));
  // Three bytes long like 'two' before it, so the size still matches the list and only the hash
  // can tell that the file was written anew.
  put('clips/b.mp4', 'new');
  renameSync(project, join(base, 'moved'));
  const later = createReceivedFiles(list);
  expect(await later.listIn(join(base, 'moved'))).toEqual(['clips/a.mp4', 'copy.mp4']);
  expect(await later.listIn(join(base, 'moved'), 'clips')).toEqual(['clips/a.mp4']);
});
