/*
 * Sends an order that costs and turns what happens into one reply: the data, or words for the
 * person with a cause. `postJson` repeats `postOnce` after pauses, and each try goes out under the
 * key and the payer that the last request used, as `switched` reported them. A reply is marked
 * `unsure` when a request left and its outcome is not known, so that it may have been charged. The
 * readers below take an answer of any shape and leave out what does not fit.
 */
import type { PaidRequest, Payer } from '@vantora/account/paying/payer.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { readBody } from '@vantora/system/http/request.ts';
import { setTimeout as wait } from 'node:timers/promises';
import type { Response } from 'undici';
import type { Refused, Reply } from './reply.ts';
import { lateWords, offlineWords, refusalWords, type ServiceError } from './refusalWords.ts';

export type Data = Record<string, unknown>;

export interface PostOptions extends Pick<PaidRequest, 'by' | 'feature' | 'signal' | 'timeoutMs'> {
  payer: Payer;
  /** The service charges once for each. */
  key: string;
  /** Before each request leaves: under which key, and from whom. */
  switched: NonNullable<PaidRequest['switched']>;
  /** Before each further try of a service that is busy or did not answer. */
  pausesMs?: readonly number[] | undefined;
}

const mostSent = 64 * 1024 * 1024;
const mostAnswered = 8 * 1024 * 1024;
/**
 * A service that wants a longer wait than this is not asked again; its refusal goes back at once.
 */
const longestPauseMs = 120_000;
/**
 * Three pauses allow four tries.
 */
const usualPausesMs = [2000, 8000, 30_000];

/** Orders something that costs. A busy service, and one whose answer was lost, is asked again under the same key. */
export async function postJson(route: string, body: object, options: PostOptions): Promise<Reply<Data>> {
  const { pausesMs = usualPausesMs, signal } = options;
  // Measured in bytes, since a letter such as ä takes two of them.
  if (Buffer.byteLength(JSON.stringify(body)) > mostSent)
    return { answer: 'That is too much to send at once. Use fewer or smaller pictures.', cause: 'too_big' };
  let { by, key } = options;
  // Stays true once set. If the first try is lost and the second is refused, the first may still
  // have been charged.
  let isUnsure = false;
  const switched: typeof options.switched = async (...used) => {
    // Kept for the next try. Going back to the key of the start could order the same thing a
    // second time.
    [key, by] = used;
    await options.switched(...used);
  };
  for (let tries = 0; ; tries++) {
    // The service's own wait comes first: `retry-after: 5` gives 5000 instead of the usual 2000,
    // and 0 means at once. Only without one does the list decide.
    const { afterMs = pausesMs[tries], reply } = await postOnce(route, body, { ...options, by, key, switched });
    if ('data' in reply) return reply;
    isUnsure ||= Boolean(reply.unsure);
    const mayChange = reply.unsure || reply.cause === 'busy';
    // The list also limits the tries when the service names its own wait: after the last pause is
    // spent, the reply is final.
    if (!mayChange || tries >= pausesMs.length || afterMs === undefined || afterMs > longestPauseMs)
      return isUnsure ? { ...reply, unsure: true } : reply;
    await wait(afterMs, undefined, { signal });
  }
}

async function postOnce(
  route: string,
  body: object,
  { by, feature, key, payer, signal, switched, timeoutMs }: PostOptions,
): Promise<{ reply: Reply<Data>; afterMs?: number | undefined }> {
  // Set only after `switched` has come back. If noting the key fails, nothing has left and nothing
  // can have been charged.
  let hasLeft = false;
  try {
    const sent = await payer.send({
      ...{ route, body, headers: { 'idempotency-key': key } },
      ...(by && { by }),
      ...(feature && { feature }),
      ...(signal && { signal }),
      ...(timeoutMs && { timeoutMs }),
      async switched(...used) {
        await switched(...used);
        hasLeft = true;
      },
    });
    if ('need' in sent) return { reply: { answer: sent.why ?? needWords[sent.need], ...sent, status: 402 } };
    const { response } = sent;
    const { data, error } = await readAnswer(response);
    if (response.ok && data) return { reply: { data, by: sent.by } };
    // The service said yes but its data cannot be read, so the order may well stand. Being unsure,
    // it is asked for again under the same key.
    if (response.ok) return { reply: { answer: offlineWords, cause: 'unfinished', unsure: true } };
    // A missing header and one that holds a date both end as NaN, and so as no wait at all.
    const told = Number(response.headers.get('retry-after') ?? Number.NaN);
    const seconds = Number.isFinite(told) ? told : undefined;
    return {
      reply: { ...refusalWords(response.status, error, sent.by.payer === 'plan', seconds), status: response.status },
      afterMs: seconds && seconds * 1000,
    };
  } catch (failure) {
    // When the caller stops the order, that is thrown and not told as a failure of the network.
    signal?.throwIfAborted();
    const { message } = failure as Error;
    // Certain not to have been charged, hence not `unsure`, and with this cause `postJson` does
    // not try again. A refusal's own words are shown only if it came before anything left.
    if (!hasLeft || neverArrived(failure))
      return { reply: { answer: failure instanceof Refusal && !hasLeft ? message : offlineWords, cause: 'offline' } };
    return { reply: { answer: isLate(failure) ? lateWords : offlineWords, unsure: true } };
  }
}

/**
 * A connection that breaks off later, as with ECONNRESET, is not among these: the order may have
 * arrived by then.
 */
const noConnection = new Set(['ECONNREFUSED', 'ENOTFOUND', 'EAI_AGAIN', 'ENETUNREACH', 'UND_ERR_CONNECT_TIMEOUT']);
/** There was no connection that anything could have gone over. */
const neverArrived = (failure: unknown): boolean =>
  failure instanceof Error && (noConnection.has(codeOf(failure) ?? '') || neverArrived(failure.cause));

/**
 * A timeout may be wrapped in other errors, so the chain of causes is followed down.
 */
const isLate = (failure: unknown): boolean => {
  const { cause, name, reason } = failure as Error & { reason?: unknown };
  return reason === 'timeout' || name === 'TimeoutError' || (cause instanceof Error && isLate(cause));
};

export const needWords: Record<NonNullable<Refused['need']>, string> = {
  key: 'Add a Zentrik API key to generate images and videos.',
  new_key: 'Zentrik no longer takes your API key. Add a new one, then try again.',
  credits: 'Your Zentrik credits are used up. Add some, then try again.',
  vna_usage: 'This month’s usage of your plan is used up. Add a Zentrik API key to go on.',
  vna_plan: 'This needs a Vantora plan or a Zentrik API key.',
};

const isRecord = (value: unknown): value is Data =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** The two parts that every answer of the service has; whatever else comes counts as neither. */
export async function readAnswer(response: Response): Promise<{ data?: Data; error: ServiceError }> {
  const { data, error } = await readJson(response);
  return { ...(isRecord(data) && { data }), error: isRecord(error) ? error : {} };
}

/** An answer that is one page of a list. */
export async function readPage(
  response: Response,
): Promise<{ rows: unknown; next: string | null; error: ServiceError }> {
  // An empty token counts as the end of the list, like a missing one.
  const { data, error, next_token: next } = await readJson(response);
  return { rows: data, next: typeof next === 'string' && next ? next : null, error: isRecord(error) ? error : {} };
}

async function readJson(response: Response): Promise<Data> {
  // Outside the `try`, so that a body that breaks off reaches the caller as a failure and does not
  // pass for an empty answer.
  const text = String(await readBody(response, mostAnswered));
  try {
    const answer: unknown = JSON.parse(text);
    return isRecord(answer) ? answer : {};
  } catch {
    return {};
  }
}
