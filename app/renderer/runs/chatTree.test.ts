/*
 * Checks the order, depth and titles of the chat list, with one leading dash for each level of
 * depth.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { expect, test } from 'vitest';
import { chatTree } from './chatTree.ts';

/**
 * Without a chat the run has no `chatStart` and counts for the first chat.
 */
const run = (chat: string | undefined, ask: string, startedAt: number) =>
  ({ ask, startedAt, ...(chat && { chatStart: { id: chat, at: 0 } }) }) as AgentJob;
const wordsOf = ({ ask }: AgentJob) => ask ?? '';

test('forks stand below the chat that they left and are named after it; an empty chat shows only while it is open', () => {
  const starts = [
    { id: 'fork', at: 1, forkOf: null },
    { id: 'empty', at: 2 },
    { id: 'music', at: 3 },
    { id: 'quiet', at: 4, forkOf: 'music' },
    { id: 'parent', at: 5 },
    { id: 'child', at: 6, forkOf: 'parent' },
  ];
  // The oldest run names its chat, so 'New music' wins over 'later', cut to its first line.
  const runs = [
    run('music', 'later', 9),
    run('music', '  New music\nfor the end', 3),
    run(undefined, 'A ferry film', 1),
  ];
  const shown = (current: string | null) =>
    chatTree({ starts, runs, current, wordsOf }).chats.map(({ depth, title }) => `${'-'.repeat(depth)}${title}`);
  // The empty parent is listed because its fork is.
  const always = ['Fork of A ferry film', 'New music', '-Fork of New music', 'New chat', '-Fork of New chat'];
  expect(shown(null)).toEqual(always);
  // Being open adds the empty chat at its own place, second in the list.
  expect(shown('empty')).toEqual(always.toSpliced(1, 0, 'New chat'));
  expect(chatTree({ starts: [], runs: [], current: null, wordsOf })).toEqual({ first: 'The first chat', chats: [] });
});
