/*
 * Runs the comment log against real files, in a fresh temporary folder for each test, and checks
 * how verdictOf reads an agent's reply. A second log from openLog shares no memory with the first,
 * so it plays another program that writes to the same file. A different secret plays another
 * computer, because lines are proved with it.
 */
import { appendFile, mkdir, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createCommentLog, nextNumber } from './commentLog.ts';
import { verdictOf } from './commentPrompt.ts';

let project: string;
beforeEach(async () => void (project = await mkdtemp(join(tmpdir(), 'vna-comments-'))));
afterEach(() => rm(project, { recursive: true, force: true }));

const openLog = (secret = 'mine', isReceived = false) =>
  createCommentLog({ onChanged() {}, secret: async () => secret, isReceived: async () => isReceived });

/**
 * The id doubles as the body, and the number comes from the threads that the log hands over in
 * this comment's turn.
 */
const comment = (log: ReturnType<typeof createCommentLog>, threadId: string, folder = project) =>
  log.append(folder, (threads) => ({
    type: 'comment',
    actor: 'person',
    threadId,
    anchor: { kind: 'moment', time: 1 },
    body: threadId,
    number: nextNumber(threads),
  }));

test('comments get numbers of their own, and outlive damage and other writers of their file', async () => {
  const log = openLog();
  // Both start at once. If the log did not take them in turn, both would see no threads and take
  // number 1.
  await Promise.all([comment(log, 'a'), comment(log, 'b')]);
  const numbers = async () => [...(await log.threads(project)).values()].map(({ id, number }) => `${id}${number}`);
  expect(await numbers()).toEqual(['a1', 'b2']);

  const file = join(project, '.vantora/comments/events.jsonl');
  const other = openLog();
  await comment(other, 'c');
  // Leaves one full line of rubbish and one torn line with no line break at its end, so the next
  // write cannot simply append.
  await appendFile(file, 'not a comment\n{"v":1,"type":"comm');
  await comment(log, 'd');
  expect(await numbers()).toEqual(['a1', 'b2', 'c3', 'd4']);
  // Four comments, and the empty piece after the last line break. The two damaged lines are out of
  // the file.
  expect((await readFile(file, 'utf8')).split('\n')).toHaveLength(5);
  expect(await readFile(join(project, '.vantora/comments/unreadable.jsonl'), 'utf8')).toContain('not a comment');

  // With no usable line at all, reading is refused instead of passing for a project without
  // comments.
  await writeFile(file, 'nothing of it\n');
  await expect(openLog().threads(project)).rejects.toThrow('unreadable');
});

test('comments that another program takes out of the file come back with the next one, and keep their numbers', async () => {
  const log = openLog();
  const numbers = async (of = log) => [...(await of.threads(project)).values()].map(({ id, number }) => id + number);
  for (const id of ['a', 'b', 'c']) await comment(log, id);
  const file = join(project, '.vantora/comments/events.jsonl');
  // Only the line of a stays in the file, while the first log still remembers b and c.
  await writeFile(file, `${(await readFile(file, 'utf8')).split('\n')[0]}\n`);
  // This log knows of a alone, so x gets number 2, which b already has.
  await comment(openLog(), 'x');
  await comment(log, 'd');
  // Remembered lines come first and x after them. Nobody is renumbered, and d takes 4, one more
  // than the highest.
  expect(await numbers()).toEqual(['a1', 'b2', 'c3', 'x2', 'd4']);
  await writeFile(file, '');
  await comment(log, 'e');
  expect(await numbers(openLog())).toEqual(['a1', 'b2', 'c3', 'x2', 'd4', 'e5']);

  // Another project that comes to lie there has its own.
  await rm(project, { recursive: true });
  // The path is the same but the folder is new, so the log must not bring its remembered lines
  // here.
  await mkdir(project);
  await comment(log, 'new');
  expect(await numbers()).toEqual(['new1']);
});

test('in a project that came from somebody else, only what is written here since is the person’s', async () => {
  // Proved with another secret, so the logs opened below count this comment as received.
  await comment(openLog('theirs'), 'a');
  await comment(openLog('mine', true), 'b');
  const log = openLog('mine', true);
  const marks = async () => [...(await log.threads(project)).values()].map((one) => [one.received, one.statusReceived]);
  expect(await marks()).toEqual([
    [true, true],
    [undefined, undefined],
  ]);
  await log.append(project, () => ({ type: 'followup', actor: 'person', threadId: 'a', body: 'Yes, do that' }));
  // The answer written here clears the mark on the status, but the comment itself remains the
  // sender's.
  expect((await marks())[0]).toEqual([true, undefined]);
});

test('no comment is written through a link that leads out of the project', async () => {
  // The project is film here, so its neighbour lies outside although both share the temporary
  // folder.
  const [film, elsewhere] = [join(project, 'film'), join(project, 'elsewhere')];
  await Promise.all([mkdir(film), mkdir(elsewhere)]);
  await symlink(elsewhere, join(film, '.vantora'));
  await expect(comment(openLog(), 'a', film)).rejects.toThrow('could not be read');
  expect(await readdir(elsewhere)).toEqual([]);
});

// With a count of 1 the number may be missing. With more it must match, so #14 says nothing about
// comment 4, and its line is cut from the reply.
test.each([
  { message: '**DECLINED #4:** it would clip.', count: 1, expected: ['declined', 'it would clip.'] },
  { message: 'Done, it is blue.', count: 1, expected: ['addressed', 'Done, it is blue.'] },
  { message: 'DECLINED: the logo must stay.', count: 1, expected: ['declined', 'the logo must stay.'] },
  { message: 'Two done.\nDECLINED #4: no such scene', count: 3, expected: ['declined', 'no such scene'] },
  { message: 'Two done.\nDECLINED #14: no such scene', count: 3, expected: ['addressed', 'Two done.'] },
])('“$message” settles comment 4', ({ message, count, expected }) => {
  const { reply, status } = verdictOf(message, 4, count);
  expect([status, reply]).toEqual(expected);
});
