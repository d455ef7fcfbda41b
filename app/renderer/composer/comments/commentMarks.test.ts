/*
 * Checks which comments get a mark, how they are numbered and ordered, and how close marks are
 * folded into one place, all against plain objects and a fixed clock.
 */
import type { CommentThread } from '@vantora/studio-contracts/comments/commentThread.ts';
import { expect, test } from 'vitest';
import { commentMarks, foldMarks } from './commentMarks.ts';

const now = 1_000_000;
const thread = (number: number, time: number, more: Partial<CommentThread> = {}): CommentThread => ({
  id: `t${number}`,
  anchor: { kind: 'moment', time },
  body: 'smaller',
  status: 'open',
  statusAt: now,
  statusActor: 'person',
  createdAt: now,
  number,
  followUps: [],
  ...more,
});
const numbers = (marks: { number: number }[]) => marks.map(({ number }) => number);

test('what still asks for something is shown, and what was just settled; the newest are numbered on', () => {
  const threads = [
    thread(3, 9),
    thread(1, 4, { status: 'in_progress' }),
    thread(2, 5, { status: 'resolved' }),
    thread(4, 6, { status: 'addressed', statusAt: now - 9 }),
    thread(5, 7, { status: 'addressed', statusAt: now - 1 }),
  ];
  const rows = [
    { id: 'kept', label: '', instruction: '', target: null, moment: 9, comment: { threadId: 't3' } },
    { id: 'fresh', label: '', instruction: '', target: null, moment: 0 },
  ];
  // With `left` at now - 9, t4 was settled exactly then and is dropped, while t5 came later and
  // stays; t2 is resolved and shows only when it is the open one. The row `fresh` has no comment,
  // so it takes 1 + 5 = 6 and comes first by its moment 0.
  const marks = commentMarks(threads, rows, now - 9);
  expect(numbers(commentMarks(threads, rows, now - 9, 't2'))).toContain(2);
  expect(numbers(marks)).toEqual([6, 1, 5, 3]);
  expect(marks.filter(({ status }) => status === 'in_progress').map(({ key }) => key)).toEqual(['t1']);
});

// Distance is measured from the first mark of a group, not the previous one: 1.8 is 0.9 after its
// neighbour but 1.8 after 0, so it starts a new group.
test('marks that would hide one another share a place, and never reach on and on', () => {
  const marks = commentMarks([thread(1, 0), thread(2, 0.9), thread(3, 1.8), thread(4, 5)], [], 0);
  expect(foldMarks(marks, 1).map(numbers)).toEqual([[1, 2], [3], [4]]);
});
