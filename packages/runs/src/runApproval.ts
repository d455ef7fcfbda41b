/*
 * Puts a question of the app's own on a job at work and waits for the outcome. `askPerson` adds
 * the ask and publishes the job; its promise settles when the ask's `resolve` is called, and a
 * timeout or an abort ends the ask through `endAsk`. `askRunApproval` builds a question with two
 * options on top of that and turns the answer into a single word.
 */
import { isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Answers, Ask, QuestionItem } from '@vantora/studio-contracts/runs/question.ts';
import { randomUUID } from 'node:crypto';

import { applyLineEvent, endAsk } from './foldEvent.ts';
import type { JobTable } from './jobTable.ts';

type Table = Pick<JobTable, 'find' | 'publish'>;

interface Waiting {
  signal?: AbortSignal;
  timeoutMs?: number;
}

export const NOT_NOW = 'Not now';
/**
 * 540,000 ms, so that the card expires and `late` can be returned while the tool's call is still
 * open.
 */
const approvalWaitMs = 9 * 60_000; // a tool's call ends after ten minutes

/** A card of the app's own on a job at work. One that nobody answered in time stays on the job as expired. */
export function askPerson(
  { find, publish }: Table,
  jobId: string,
  asked: Pick<Ask, 'items' | 'stacking'>,
  { signal, timeoutMs }: Waiting = {},
): Promise<Answers | 'stopped' | 'late'> {
  const job = find(jobId);
  // An already aborted signal has to be caught here, since its event would not fire again for the
  // listener added below.
  if (!job || !isAtWork(job) || signal?.aborted) return Promise.resolve('stopped');
  return new Promise((settle) => {
    const requestId = `app-${randomUUID()}`;
    let isLate = false;
    const withdraw = () => {
      if (endAsk(job, requestId, 'stopped')) publish(job);
    };
    // The order matters: `resolve` reads `isLate` when the ask ends, and the job is published with
    // its expired question already in place.
    const expire = () => {
      isLate = true;
      job.expiredQuestion = { items: asked.items };
      withdraw();
    };
    // `unref` keeps an unanswered card from holding the process open.
    const limit = timeoutMs === undefined ? undefined : setTimeout(expire, timeoutMs).unref();
    signal?.addEventListener('abort', withdraw, { once: true });
    // An answer is an object and wins even over `isLate`. The timer and the listener are removed
    // however the ask ends.
    const resolve: Ask['resolve'] = (answer) => {
      clearTimeout(limit);
      signal?.removeEventListener('abort', withdraw);
      settle(typeof answer === 'object' ? answer : isLate ? 'late' : 'stopped');
    };
    applyLineEvent(job, { type: 'ask', ask: { ...asked, engine: 'app', requestId, resolve } }, Date.now());
    publish(job);
  });
}

interface Approval extends Pick<QuestionItem, 'header' | 'question' | 'details' | 'kitIds'> {
  yes?: { label: string; description?: string };
}

/** A yes that only the person can give. */
export async function askRunApproval(
  table: Table,
  jobId: string,
  { details, yes: { label, description = '' } = { label: 'Allow' }, ...words }: Approval,
  { signal, timeoutMs = approvalWaitMs }: Waiting = {},
): Promise<'approved' | 'declined' | 'late' | 'stopped' | 'busy'> {
  // One open ask of any origin makes the job busy. With an aborted signal the check is skipped, so
  // the caller gets `stopped` instead.
  if (table.find(jobId)?.own.asks.length && !signal?.aborted) return 'busy';
  const options: QuestionItem['options'] = [
    { label, description, variant: 'primary' },
    { label: NOT_NOW, description: '', variant: 'ghost' },
  ];
  // An agent's words must not pass for further lines of the app's.
  const lines = details?.map((line) => line.replaceAll(/[\s\p{C}]+/gu, ' ').trim());
  const item = {
    id: 'approval',
    ...words,
    ...(lines && { details: lines }),
    options,
    multiple: false,
    other: false,
    secret: false,
  };
  const answer = await askPerson(table, jobId, { items: [item] }, { signal, timeoutMs });
  if (typeof answer === 'string') return answer;
  // The label is also the value compared, so anything else, including no choice at all, counts as
  // declined.
  return answer.approval?.[0] === label ? 'approved' : 'declined';
}
