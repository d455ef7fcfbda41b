/*
 * Runs the comment log on real files in a temporary folder, where several logs write to one file
 * and damage is put in between. A table of closing messages then checks which status and reply
 * verdictOf draws from them for comment 4.
 */
import { appendFile, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createCommentLog, nextNumber } from './commentLog.ts';
import { verdictOf } from './commentPrompt.ts';

let project: string;
beforeAll(async () => void (project = await mkdtemp(join(tmpdir(), 'vna-comments-'))));
afterAll(() => rm(project, { recursive: true, force: true }));

const comment = (log: ReturnType<typeof createCommentLog>, threadId: string) =>
  log.append(project, (threads) => ({
    type: 'comment',
    actor: 'person',
    threadId,
    anchor: { kind: 'moment', time: 1 },
    body: threadId,
    number: nextNumber(threads),
  }));

test('comments get numbers of their own, and outlive damage and other writers of their file', async () => {
  const log = createCommentLog(() => {});
  await Promise.all([comment(log, 'a'), comment(log, 'b')]);
  const numbers = async () => [...(await log.threads(project)).values()].map(({ id, number }) => `${id}${number}`);
  expect(await numbers()).toEqual(['a1', 'b2']);

  const file = join(project, '.vantora/comments/events.jsonl');
  const other = createCommentLog(() => {});
  // The second log keeps its own store, so it acts as another program; the first one sees c
  // because the size of the file no longer matches what it remembers.
  await comment(other, 'c');
  // Adds one line that is no JSON and one cut off without a line end, so the next append has to
  // rewrite the file.
  await appendFile(file, 'not a comment\n{"v":1,"type":"comm');
  await comment(log, 'd');
  expect(await numbers()).toEqual(['a1', 'b2', 'c3', 'd4']);
  // Four events that each end in a line break split into five parts, the last one empty.
  expect((await readFile(file, 'utf8')).split('\n')).toHaveLength(5);
  expect(await readFile(join(project, '.vantora/comments/unreadable.jsonl'), 'utf8')).toContain('not a comment');

  await writeFile(file, 'nothing of it\n');
  await expect(createCommentLog(() => {}).threads(project)).rejects.toThrow('unreadable');
});

// The last case guards against matching #4 inside #14.
test.each([
  { message: 'Done, it is blue.', count: 1, expected: ['addressed', 'Done, it is blue.'] },
  { message: 'DECLINED: the logo must stay.', count: 1, expected: ['declined', 'the logo must stay.'] },
  { message: 'Two done.\nDECLINED #4: no such scene', count: 3, expected: ['declined', 'no such scene'] },
  { message: 'Two done.\nDECLINED #14: no such scene', count: 3, expected: ['addressed', 'Two done.'] },
])('“$message” settles comment 4', ({ message, count, expected }) => {
  const { reply, status } = verdictOf(message, { number: 4 } as never, count);
  expect([status, reply]).toEqual(expected);
});
