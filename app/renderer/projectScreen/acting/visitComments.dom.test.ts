/*
 * Feeds newsOf plain thread objects and compares the ids it answers, so neither the comment store
 * nor a drawn mark is needed.
 */
import type { CommentStatus } from '@vantora/studio-contracts/comments/commentThread.ts';
import { expect, test } from 'vitest';
import { newsOf } from './visitComments.ts';

const thread = (id: string, status: CommentStatus, statusAt: number, statusActor: 'agent' | 'person' = 'agent') => ({
  id,
  status,
  statusAt,
  statusActor,
});

test('what was settled before the film was opened is no news; what changes together is told oldest first', () => {
  expect(newsOf([thread('done', 'addressed', 1), thread('begun', 'in_progress', 2)], null)).toEqual(['begun']);
  const now = [thread('late', 'addressed', 9), thread('early', 'declined', 8), thread('own', 'resolved', 7, 'person')];
  const before = new Map(now.map(({ id }) => [id, 'in_progress' as const]));
  // A statusAt of 8 goes before 9 though the list has them the other way round; 'own' changed too,
  // but by a person, so it drops out.
  expect(newsOf(now, before)).toEqual(['early', 'late']);
  expect(newsOf(now, new Map(now.map(({ id, status }) => [id, status])))).toEqual([]);
});
