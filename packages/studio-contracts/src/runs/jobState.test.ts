/*
 * Runs one table of jobs through `jobState`, the five yes-or-no questions and `needsPerson`. Each
 * row is a partial job with the answers expected of it, so a change to how states are grouped
 * shows up as a differing list of names.
 */
import { expect, test } from 'vitest';
import type { AgentJob } from './agentJob.ts';
import { hasWritten, isActive, isAtWork, isLive, jobState, keepsAwake, needsPerson } from './jobState.ts';

/**
 * The key order matters: names that answer yes are joined in this order and compared with `yes` as
 * one string, so "active live" would fail.
 */
const questions = { live: isLive, active: isActive, atWork: isAtWork, awake: keepsAwake, wrote: hasWritten };
const question = { id: 'q', items: [] };
const log: AgentJob['log'] = [{ kind: 'write', path: 'index.html' }];

test.each<{ why: string; job: Partial<AgentJob>; state: string; yes: string; needs?: boolean }>([
  { why: 'nobody has let it begin', job: { status: 'waiting' }, state: 'waiting', yes: 'live' },
  { why: 'in line', job: { status: 'queued' }, state: 'queued', yes: 'live active' },
  { why: 'at work', job: { status: 'running' }, state: 'working', yes: 'live active atWork awake' },
  { why: 'writing', job: { status: 'running', log }, state: 'working', yes: 'live active atWork awake wrote' },
  {
    why: 'a question while still marked running',
    job: { status: 'running', question },
    state: 'asking',
    yes: 'live active atWork',
    needs: true,
  },
  {
    why: 'a question after writing',
    job: { status: 'awaiting-permission', log },
    state: 'asking',
    yes: 'live active atWork wrote',
    needs: true,
  },
  { why: 'ended', job: { status: 'done', log }, state: 'done', yes: '' },
  {
    why: 'ended on a question nobody answered',
    job: { status: 'done', expiredQuestion: question },
    state: 'done',
    yes: '',
    needs: true,
  },
  { why: 'stopped by the person', job: { status: 'cancelled' }, state: 'stopped', yes: '' },
  { why: 'failed unseen', job: { status: 'failed' }, state: 'failed', yes: '', needs: true },
  { why: 'failed and put away', job: { status: 'failed', dismissed: true }, state: 'failed', yes: '' },
])('$why', ({ job: given, state, yes, needs = false }) => {
  // `hasWritten` calls `log.some`, so a row without a log needs the empty one; a row's own `log`
  // replaces it.
  const job = { log: [], ...given } as unknown as AgentJob;
  const answers = Object.entries(questions).filter(([, asks]) => asks(job));
  expect(jobState(job)).toBe(state);
  expect(answers.map(([name]) => name).join(' ')).toBe(yes);
  // With `seen` false, a failed job still waits for the person unless it was dismissed.
  expect(needsPerson(job, false)).toBe(needs);
});
