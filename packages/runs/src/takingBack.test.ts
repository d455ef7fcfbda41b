/*
 * Runs undo and redo against a real file history in a temporary folder, from a single agent's turn
 * up to what a run changed in another project. Apart from the rename test, each test writes files
 * between the beginning and the end of a turn or run, so that its end yields a step, and then
 * looks at what becomes of that step. `project` and `history` are made anew before each test and
 * shared by everything in it, so the order of calls within a test matters.
 */
import type { JobRecord } from './jobRecord.ts';
import { openFileHistory, type FileHistory } from '@vantora/studio-server/history/fileHistory.ts';
import { PERSON } from '@vantora/studio-server/history/steps.ts';
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createProjectSteps } from '@vantora/studio-server/history/projectSteps.ts';
import { createRenameSteps } from '@vantora/studio-server/history/renameSteps.ts';
import { takeBackStep } from '@vantora/studio-server/history/takeBack.ts';
import { createRunHistory, refreshJobs } from './runHistory.ts';

let base: string;
let project: string;
let history: FileHistory;
beforeEach(async () => {
  base = mkdtempSync(join(tmpdir(), 'taking-back-'));
  // The histories lie beside the project folder, not in it, so the store's own files are not among
  // the project's.
  mkdirSync((project = join(base, 'film')));
  history = await openFileHistory({ project, root: join(base, 'histories'), onError() {} });
});
// The history is closed first, because its files lie under the folder that is then removed.
afterEach(() => history.close().then(() => rmSync(base, { recursive: true })));

test('an agent works alone, and what the person took out of its work stays out unless it insists', async () => {
  const who = { kind: 'agent', name: 'Codex' } as const;
  const turn = await history.beginTurn({ who, exclusive: true });
  // Asked for while the first turn is open: the promise is rejected at that time instead of
  // waiting for the turn to end.
  const second = history.beginTurn({ who: { kind: 'agent', name: 'Claude' }, exclusive: true });
  await expect(second).rejects.toThrow("Codex's turn is open");
  writeFileSync(join(project, 'title.html'), 'Hello');
  const step = (await turn.end({ who, label: 'A title' }))!;

  await takeBackStep(history, step, 'undo', { who: PERSON });
  // The person's undo stands between the agent and its redo, so with `ownUndosOnly` the redo is
  // declined and the file stays away.
  expect(await takeBackStep(history, step, 'redo', { who, ownUndosOnly: true })).toMatchObject({
    declined: expect.stringContaining('The person undid title.html after you') as string,
  });
  expect(existsSync(join(project, 'title.html'))).toBe(false);
  // This is how the agent insists: `ownUndosOnly` is still set, but with the mode `just-this` the
  // file comes back.
  await takeBackStep(history, step, 'redo', { who, ownUndosOnly: true, mode: 'just-this' });
  expect(existsSync(join(project, 'title.html'))).toBe(true);
});

test('new names are undone and redone in their order, until the film is edited', async () => {
  // Plain variables stand for the project's name and the place in its edits. The callbacks read
  // them at each call, so the test can move either one.
  let [name, position] = ['One', 'start'];
  const renames = createRenameSteps({
    nameOf: async () => name,
    rename: async (_project, wanted) => void (name = wanted),
    positionOf: async () => position,
    isBusy: () => false,
    onChanged() {},
  });
  for (const wanted of ['Two', 'Three']) await renames.renameWithUndo(project, wanted);
  const seen = [];
  // Where a step finds nothing to do, `&&` puts its own answer in the list instead of the name.
  // From Three the undos lead to Two and One, the third has nothing left, and the redo leads from
  // One to Two.
  for (const direction of ['undo', 'undo', 'undo', 'redo'] as const)
    seen.push((await renames.step(project, direction)) && name);
  expect(seen).toEqual(['Two', 'One', undefined, 'Two']);
  // The position is no longer the one at which the renames were made, so neither direction is
  // offered.
  position = 'an edit';
  expect(await renames.can(project)).toEqual({ undo: false, redo: false });
});

test('a run knows which of its files the person changed too while it worked', async () => {
  const run = await createRunHistory({ historyFor: async () => history }).begin(project);
  for (const name of ['title.html', 'end.html']) writeFileSync(join(project, name), 'Hello');
  // The write happens inside the callback, so that `record` can put it down to the person while
  // the run is still open.
  const byHand = async () => ({ result: writeFileSync(join(project, 'title.html'), 'Hello there') });
  await history.record(PERSON, { label: 'Words' }, ['title.html'], byHand);
  // Both files were written during the run, but only `title.html` was also recorded for the
  // person, so `end.html` is not in the list.
  expect((await run.end({ who: { kind: 'agent' }, label: 'Pages' }))?.unpinned).toEqual(['title.html']);
});

test('what a card has learnt from the history is kept for the next start: the changes, and that they were undone', async () => {
  const who = { kind: 'agent', name: 'Codex' } as const;
  const turn = await history.beginTurn({ who });
  writeFileSync(join(project, 'title.html'), 'Hello');
  const step = (await turn.end({ who, label: 'A title' }))!;
  const job = { projectPath: project, historyEntryId: step.id, log: [] } as unknown as JobRecord;
  // `keep` copies the job as it is at that moment, and `publish` settles the promise with the
  // copy. A change that is published without being kept first would give undefined and fail the
  // test.
  const keptAfterRefresh = () =>
    new Promise<JobRecord | undefined>((told) => {
      let kept: JobRecord | undefined;
      const table = { all: () => [job], keep: () => (kept = structuredClone(job)), publish: () => told(kept) };
      refreshJobs(project, { historyFor: async () => history }, table, async () => null);
    });

  expect(await keptAfterRefresh()).toHaveProperty('lineCounts');
  await takeBackStep(history, step, 'undo', { who: PERSON });
  // The undo is itself an entry of the history, the newest one, and the job has to point to it.
  expect(await keptAfterRefresh()).toHaveProperty('undoEntryId', history.list().at(-1)!.id);
});

test('what a run changed in another project is undone once, and not while an agent works there', async () => {
  const histories = { historyFor: async () => history, keepsHistory: async () => true, async personWritesSettled() {} };
  const run = await createRunHistory(histories).begin(project);
  writeFileSync(join(project, 'title.html'), 'Hello');
  const step = (await run.end({ who: { kind: 'agent', name: 'Codex' }, label: 'A title' }))!;
  const moved = join(base, 'moved');
  // Both changes name the same step, but the folder `moved` is never made, which leads to the last
  // of the four answers.
  const referenceChanges = [project, moved].map((dir) => ({ dir, entryId: step.id, files: [] }));
  // `isBusy` says true once and false from then on, so only the first attempt is refused for that
  // reason.
  const [isBusy, onJobChanged] = [vi.fn(() => false).mockReturnValueOnce(true), vi.fn()];
  const findJob = () => ({ projectPath: base, referenceChanges });
  const steps = createProjectSteps({ histories, renames: {} as never, isBusy, findJob, onJobChanged });
  const answers = [];
  // One after another, since each answer depends on what the one before has left: busy, undone,
  // nothing left to undo, folder gone.
  for (const folder of [project, project, project, moved]) answers.push(await steps.undoReference('job', folder));
  expect(answers.map((answer) => answer.ok || answer.reason)).toEqual([
    'Undo is available when Zibbo finishes.',
    true,
    'This run has nothing to undo there.',
    "This project's folder is no longer there.",
  ]);
  // Four attempts, one of which changed something, so the job is reported as changed once.
  expect([existsSync(join(project, 'title.html')), onJobChanged.mock.calls]).toEqual([false, [['job']]]);
});
