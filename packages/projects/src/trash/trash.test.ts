/*
 * Checks that a project's folder goes to the trash whole or stays in place, and that no program
 * but the app's own previews is ended to free it. The real `trashFolder` works on folders in a
 * home made for each test, while moving, trashing and ending holders are replaced so that they
 * refuse or give way on cue. `createFolderHolders` gets an invented process table and reader
 * answers, so the Windows rules run on every system. The last test starts real child processes.
 */
import { describeProcess } from '@vantora/system/process/describeProcess.ts';
import type { ProcessRow } from '@vantora/system/process/processTable.ts';
import { startChild } from '@vantora/system/process/startChild.ts';
import { once } from 'node:events';
import { readdir, rename, rm } from 'node:fs/promises';
import { expect, onTestFinished, test } from 'vitest';

import { makeHome } from '../list/list.testkit.ts';
import { closeHistoryPreview, isOwnPreview } from '../previewProcesses.ts';
import { createFolderHolders } from './folderHolders.ts';
import { type TrashParts, trashFolder } from './trashFolder.ts';

const busy = Object.assign(new Error('busy'), { code: 'EBUSY' });
/**
 * Stands in for a move or a trash that refuses every time. As a replaced `move` bypasses
 * `retryWhileBusy`, the refusal arrives at once.
 */
const never = () => Promise.reject(busy);

test.each<{ why: string; parts: Partial<TrashParts>; says: string; forGood?: true }>([
  { why: 'a folder in use is not touched', parts: { move: never }, says: 'Close any program that is using its folder' },
  {
    why: 'its holder is named in one line',
    parts: {
      move: never,
      // The line break, the direction mark and the space collapse into one space, and the first
      // letter is raised: "Some editor". Without that, a program's name could break up or reorder
      // the sentence.
      endHolders: async () => ({ ended: 0, kept: { kind: 'other', name: 'some\n\u202e editor' } }),
    },
    says: "Couldn't move this project to the Recycle Bin. Some editor is still using its folder",
  },
  {
    why: 'the app’s own may go for good',
    parts: { trash: never },
    says: "can't take this project's folder.",
    forGood: true,
  },
  { why: 'the person’s own never', parts: { trash: never, isOwn: false }, says: 'then try again.' },
])('$why', async ({ parts, says, forGood = false }) => {
  const { notes, project, root } = await makeHome();
  // With `platform` fixed to win32, the sentences and `forGood` come out the same wherever the
  // test runs. An `endHolders` that answers undefined means no second attempt.
  const usual = { trash: never, notes, endHolders: async () => undefined, isOwn: true, platform: 'win32' };
  const trashing = trashFolder(await project('Videos/Vantora/Film'), { ...usual, ...parts });
  await expect(trashing).rejects.toMatchObject({ message: expect.stringContaining(says), forGood });
  // No folder with a check name may be left beside it, also where the rename went through and only
  // the trash refused.
  expect(await readdir(root)).toEqual(['Film']);
});

test('a folder goes once its holders have ended; one that cannot be put back is back at the next launch', async () => {
  const { notes, project, root } = await makeHome();
  let isHeld = true;
  const parts: TrashParts = {
    notes,
    isOwn: true,
    wait: async () => {},
    trash: (folder) => rm(folder, { recursive: true }),
    // The first attempt fails because the folder is held; this call frees it, so the second
    // attempt passes. The 2 is what `trashFolder` must hand back.
    endHolders: async () => ((isHeld = false), { ended: 2 }),
    // The dot matters: the way out starts from "Stuck" and succeeds, the way back starts from
    // "Stuck.vna-delete-check-…" and fails on every try.
    move: (from, to) => (isHeld || from.includes('Stuck.') ? never() : rename(from, to)),
  };
  expect(await trashFolder(await project('Videos/Vantora/Film'), parts)).toBe(2);
  await expect(trashFolder(await project('Videos/Vantora/Stuck'), parts)).rejects.toThrow('rename it “Stuck”');
  // The note was not struck when the folder could not be put back, so settling the notes, as at a
  // launch, can still return it to its name.
  await notes.settle(async () => {});
  expect(await readdir(root)).toEqual(['Stuck']);
});

test.each([
  { drive: 'fixed', kept: { kind: 'explorer', name: 'File Explorer' } },
  { drive: 'remote', kept: { kind: 'other', name: 'Editor' } },
])('on a $drive drive of Windows only the app’s own previews are ended', async ({ drive, kept }) => {
  // Row by row: a preview of Film 2, the browser it started, a preview of Film 23 that must not
  // match, Explorer, whose line names no folder, and an editor that names Film 2. Slashes and
  // capitals differ in the browser's line on purpose.
  const node = 'C:\\Program Files\\nodejs\\node.exe';
  const rows = [
    [1e7 + 1, 4, node, `"${node}" "C:\\Data\\tools\\node_modules\\vantora\\cli.js" preview "C:\\Films\\Film 2"`],
    [1e7 + 2, 1e7 + 1, 'C:\\App\\chrome.exe', 'chrome.exe c:/films/film 2/index.html'],
    [1e7 + 3, 4, node, `"${node}" C:\\App\\vantora.mjs preview "C:\\Films\\Film 23"`],
    [1e7 + 4, 4, 'C:\\Windows\\explorer.exe', 'explorer.exe'],
    [1e7 + 5, 4, 'C:\\Editor.exe', 'Editor.exe "C:\\Films\\Film 2"'],
  ].map(
    ([pid, parent, program, line]) => ({ pid, parent, program, line, group: 0, user: 0, startedAt: 0 }) as ProcessRow,
  );
  // Only the reader knows of Explorer. On a remote drive the holders are never asked for, so the
  // editor, found by its command line, becomes the first one kept.
  const answers: Record<string, object> = {
    '--drive-kind': { kind: drive },
    '--holders': { holders: [{ pid: 1e7 + 4 }] },
  };
  const ended: ProcessRow[] = [];
  const endHolders = createFolderHolders({
    platform: 'win32',
    reader: 'reader.exe',
    run: async (_program, [request]) => ({ stdout: JSON.stringify(answers[request!]), stderr: '' }),
    list: async () => rows,
    // Answers that every root it was given has ended, and records them to show which were chosen.
    end: async (roots) => (ended.push(...roots), roots),
  });
  expect(await endHolders('C:\\Films\\Film 2')).toEqual({ ended: 1, kept });
  // Just the root is passed on. The browser is not reported as kept either, since it belongs to
  // the tree of the ended preview.
  expect(ended).toEqual([rows[0]]);
});

test.each([
  { line: '/usr/local/bin/node --no-warnings /My App/vantora.mjs preview --port 1', is: true },
  { line: '/usr/local/bin/node /Data/tools/lib/node_modules/vantora/cli.js preview .', is: true },
  { line: '/usr/local/bin/node /App/vantora.mjs previews', is: false },
  { line: '/usr/local/bin/node /code/vite preview', is: false },
])('as macOS tells it, $line is a preview of the app: $is', async ({ line, is }) => {
  // Keyed by the second argument of each call. The last answer has the field form of lsof, where
  // the line starting with "n" carries the working folder.
  const outputs: Record<string, string> = {
    'comm=': '/usr/local/bin/node\n',
    'args=': `${line}\n`,
    '-d': 'p7\nfcwd\nn/Film\n',
  };
  const run = async (_program: string, args: readonly string[]) => ({ stdout: outputs[args[1]!]!, stderr: '' });
  const description = await describeProcess({ pid: 7 }, { platform: 'darwin', run });
  expect([description?.cwd, isOwnPreview(description)]).toEqual(['/Film', is]);
});

test('a history is freed of a preview that was left running, and of no other program', async () => {
  const { at, write } = await makeHome();
  // The interval keeps both children alive until they are ended; the printed word tells the test
  // that they run.
  await write({ 'vantora.mjs': 'console.log("up"); setInterval(() => {}, 1000);' });
  const [preview, other] = ['preview', 'render'].map((verb) => startChild(process.execPath, [at('vantora.mjs'), verb]));
  onTestFinished(() => Promise.all([preview!.end(0), other!.end(0)]).then(() => {}));
  // Asking about a child before its script has started could find no process to describe yet.
  await Promise.all([once(preview!.stdout, 'data'), once(other!.stdout, 'data')]);
  expect(await closeHistoryPreview(other!.pid()!)).toBe(false);
  // Both refusals are checked before the call that succeeds, because that one ends the preview.
  expect(await closeHistoryPreview(preview!.pid()!, 0), 'an older lock').toBe(false);
  expect(await closeHistoryPreview(preview!.pid()!, Infinity)).toBe(true);
  await preview!.ended;
});
