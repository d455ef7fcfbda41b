import type { PaidBy, Payer } from '@vantora/account/paying/payer.ts';
import { setTimeout as wait } from 'node:timers/promises';
import type { Response } from 'undici';
import { type Data, readAnswer } from './postJson.ts';
import { DownloadFailure } from './resumableDownload.ts';

/** `elsewhere`: the account or key that paid for it is not here. `silent`: the service does not answer just now. */
export type JobAnswer = { data: Data } | 'gone' | 'elsewhere' | 'silent';

export interface PaidJob {
  route: string;
  id: string;
  by: PaidBy | undefined;
}

export async function readJob(payer: Payer, { by, id, route }: PaidJob, signal?: AbortSignal): Promise<JobAnswer> {
  const path = `${route}/${encodeURIComponent(id)}`;
  try {
    const response = await payer.read({ path, ...(by && { by }), ...(signal && { signal }) });
    if (!response) return 'elsewhere';
    const { data } = await readAnswer(response);
    if (response.status === 404) return 'gone';
    return response.ok && data ? { data } : 'silent';
  } catch {
    signal?.throwIfAborted();
    return 'silent';
  }
}

/** It is paid for: one answer that it is not there may be a slip of the service. */
const surelyGone = 3;
const ended = new Set<unknown>(['completed', 'failed', 'cancelled', 'error']);

/** Asks until the job has ended, or until there is no further pause: then it is still at work. */
export async function followJob(
  payer: Payer,
  job: PaidJob,
  { pausesMs, signal }: { pausesMs: Iterable<number>; signal: AbortSignal },
): Promise<JobAnswer | 'working'> {
  const pauses = pausesMs[Symbol.iterator]();
  let missed = 0;
  for (;;) {
    const answer = await readJob(payer, job, signal);
    if (answer === 'elsewhere' || (answer === 'gone' && ++missed === surelyGone)) return answer;
    if (typeof answer === 'object' && ended.has(answer.data.status)) return answer;
    const pause = pauses.next();
    if (pause.done) return 'working';
    await wait(pause.value, undefined, { signal });
  }
}

const pieceBytes = 8 * 1024 * 1024;
const pieceMs = 60_000;

/** A piece of one of its finished files. */
export async function readJobFile(
  payer: Payer,
  { by, id, route }: PaidJob,
  index: number,
  { from, signal }: { from: number; signal: AbortSignal },
): Promise<Response> {
  const path = `${route}/${encodeURIComponent(id)}/files/${index}`;
  const headers = { range: `bytes=${from}-${from + pieceBytes - 1}` };
  const response = await payer.read({ path, headers, signal, timeoutMs: pieceMs, ...(by && { by }) });
  if (!response) throw new DownloadFailure('network', 'Who has paid for this file is not here.');
  return response;
}
