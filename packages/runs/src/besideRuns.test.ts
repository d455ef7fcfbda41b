/*
 * Exercises helpers that work around an agent's run: hearing its file writes, putting reported
 * rows and edits into the log, answering a slow step within its call, matching worded answers to
 * questions, classing commands that touch the film, and refusing links. The tests share one
 * temporary folder, made before each and removed after it. Write watching runs without a real
 * watcher: the test hands in its own callbacks and pushes changes through the hearer it captured.
 * The other helpers are called directly with small values.
 */
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import type { QuestionItem } from '@vantora/studio-contracts/runs/question.ts';
import { link, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

import type { JobRecord } from './jobRecord.ts';
import { answerWithinLimit, stepResultWords } from './lateAnswers.ts';
import { answersInWords, answerWords } from '@vantora/studio-contracts/runs/answerWords.ts';
import { addReported, stageEntries } from './reportedWork.ts';
import { createIndexTouch } from './runMarks.ts';
import { type WriteParts, hearRunWrites } from './runWrites.ts';
import { openPlainFile } from './openPlainFile.ts';

let folder: string;
beforeEach(async () => void (folder = await mkdtemp(join(tmpdir(), 'vna-beside-'))));
afterEach(() => rm(folder, { recursive: true, force: true }));

test("of what is written while an agent works, the person's saves, an export's record and the agent's scratch files are not its work", async () => {
  const job = { projectPath: folder, status: 'running', log: [] } as unknown as JobRecord;
  // Filled by the `watch` callback below. The `!` relies on hearRunWrites calling `watch` before
  // it returns, as nothing is awaited between that call and the first `hear`.
  let hearer!: Parameters<WriteParts['watch']>[1];
  const stop = hearRunWrites(job, {
    watch: async (_project, given) => ((hearer = given), () => {}),
    isPersonWrite: async (_project, path) => path === 'notes.md',
    filesOf: async () => ['index.html', 'notes.md'],
    publish: () => {},
  });
  // Gives a change the time 1 unless it brings its own.
  const hear = (...changes: object[]) =>
    hearer.changed({ changes: changes.map((change) => ({ at: 1, ...change })) } as never);
  // index.html is there from the start by `filesOf`, notes.md is claimed by `isPersonWrite`, and
  // the other two are new.
  await hear({ path: 'index.html' }, { path: 'notes.md' }, { path: 'scratch.txt' }, { path: 'a.html' });
  // scratch.txt is gone again, so it leaves no entry. a.html lives on under its new name, so its
  // entry must end as b.html and still count as created.
  await hear(
    { path: 'scratch.txt', gone: true },
    { path: 'a.html', gone: true },
    { path: 'b.html', movedFrom: 'a.html' },
  );
  await hear({ path: 'renders/1.meta.json' });
  await stop();
  // Comes after the stop, so it must leave the log as it was.
  await hear({ path: 'late.html' });
  // toMatchObject compares the length of an array too, so a third entry would fail here.
  expect(job.log).toMatchObject([{ path: 'index.html' }, { path: 'b.html', created: true }]);
});

test('an agent whose writes may be missed counts as writing, until it has ended', async () => {
  const job = { projectPath: folder, status: 'running', log: [] } as unknown as JobRecord;
  // Reports trouble before it hands back its stop function, so the run has to cope with a watch
  // that fails while it is being set up.
  const watch: WriteParts['watch'] = async (_project, { trouble }) => (trouble(new Error('no watches left')), () => {});
  const stop = hearRunWrites(job, { watch, isPersonWrite: async () => false, filesOf: async () => [], publish() {} });
  await vi.waitFor(() => expect(job.holdsTimeline).toBe(true));
  await stop();
  // The flag has to be gone, not false.
  expect(job.holdsTimeline).toBeUndefined();
});

test('reported rows and edits stand in the log once, at the time of their write', () => {
  const log: LogEntry[] = [{ kind: 'write', path: 'index.html', at: 5 }];
  const row = { key: 'title', kind: 'text', label: 'Title', from: 2, to: 1 };
  const place = (start: number) => ({ start, duration: 1, track: 0 });
  const edit = (from: number, to: number): LogEntry => ({
    kind: 'edit',
    key: 'title',
    before: place(from),
    after: place(to),
  });
  // A repeated row, a row of kind 'other' and a bare number go in; one stage entry may come out in
  // the log.
  const rows = stageEntries([row, row, { ...row, kind: 'other' }, 5], 9);
  // The entries were staged at 9, but the write of index.html at 5 is given along, so they must
  // stand at 5 and name that write. The row also loses its `from` and `to`.
  addReported({ log }, [...rows, edit(1, 2), edit(1, 2)], [{ path: 'index.html', at: 5 }]);
  expect(log.slice(1)).toEqual([
    { kind: 'stage', row: { key: 'title', kind: 'text', label: 'Title' }, at: 5, write: 5 },
    { ...edit(1, 2), at: 5, write: 5 },
  ]);
  // The second edit equals one that is already in the log, yet it counts because its reverse came
  // between: three entries and these two make five.
  addReported({ log }, [edit(2, 1), edit(1, 2)]);
  expect(log, 'taken back and made again').toHaveLength(5);
});

test('a step that outlasts its call is told of later', async () => {
  let finish!: (result: object) => void;
  // The step stays open until `finish` is called, so the test decides when the limit has passed.
  const [step, announce] = [new Promise<object>((settle) => (finish = settle)), vi.fn()];
  const words = {
    onTheWay: () => 'On the way.',
    notice: (end: object) => ('value' in end ? stepResultWords('The clip', end.value as object) : undefined),
  };
  // With 1 ms to wait and the step still open, the call gets the interim words.
  expect(await answerWithinLimit({ callMs: 1, announce }, step, words)).toBe('On the way.');
  finish({ path: 'a.mp4' });
  await vi.waitFor(
    () => expect(announce.mock.calls).toEqual([['Desktop: The clip is ready. {"path":"a.mp4"}']]),
    10_000,
  );
  // The same step has settled by now, so its result comes straight back; `expect.unreachable`
  // fails the test if anything is announced.
  expect(await answerWithinLimit({ callMs: 60_000, announce: expect.unreachable }, step, words)).toEqual({
    path: 'a.mp4',
  });
});

test('answers that came as a request find their questions', () => {
  const items = [
    { id: 'a', question: 'Look?' },
    { id: 'b', question: 'Left out?' },
    { id: 'c', question: 'Shapes?', multiple: true },
  ] as QuestionItem[];
  // Question b gets no words at all, and the answers to a and c must still find their own items.
  const words = answerWords([items[0]!, items[2]!], { a: ['Warm,\nbut dark'], c: ['Wide, flat', 'Tall'] });
  // A line break inside an answer survives. Several answers are joined with a comma, so 'Wide,
  // flat' and 'Tall' read as one text.
  expect(answersInWords(items, words).map(({ answer, item }) => [item.id, answer])).toEqual([
    ['a', 'Warm,\nbut dark'],
    ['c', 'Wide, flat, Tall'],
  ]);
});

// Reading the file is no touch, and neither is a name in a search. A redirect or an edit in place
// counts, also when it is the second command of the line.
test.each([
  ['grep title index.html', 'none'],
  ['cat index.html > copy.html', 'shell'],
  ["cat a; sed -i 's/a/b/' index.html", 'shell'],
])('%s touches the film as %s', (command, kind) => {
  const touch = createIndexTouch();
  touch.hear({ type: 'command', id: '1', command }, 0);
  // A touch at 0 still shows after one second and has lapsed after 700.
  expect([touch.read(1000).index_touch, touch.read(700_000).index_touch]).toEqual([kind, 'none']);
});

test('a link in the place of a file is not opened, soft or hard', async () => {
  const at = (name: string) => join(folder, name);
  await Promise.all(['plain', 'secret'].map((name) => writeFile(at(name), name)));
  // The hard link gives 'secret' a second name, while 'plain' is only pointed at by a soft link
  // and so must still open at the end.
  await Promise.all([symlink(at('plain'), at('soft')), link(at('secret'), at('hard'))]);
  // '.' is the folder itself, which is refused like the links.
  for (const name of ['soft', 'hard', '.']) await expect(openPlainFile(at(name))).rejects.toThrow('not a plain file');
  await (await openPlainFile(at('plain'))).handle.close();
});
