import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { RequestInit, Response } from 'undici';

import { currentApiOperation } from '../reports/withApiOperation.ts';

export interface RequestOptions extends Omit<RequestInit, 'dispatcher' | 'signal'> {
  signal?: AbortSignal;
  /** For the whole exchange, the answer's body included. Silence ends a request earlier, after a minute. */
  timeoutMs?: number;
  /** The server works for long before it says anything: only `timeoutMs` ends the request. */
  patient?: boolean;
  /** A stranger has written the address: nothing on this computer or its network is asked, also not by a redirect. */
  publicOnly?: boolean;
}

/** `offline`: no connection came about, or it broke. `timeout`: it took too long. `too-large`: more than was allowed. */
type RequestFailureReason = 'offline' | 'timeout' | 'too-large';

class RequestFailure extends Error {
  override name = 'RequestFailure';
  reason: RequestFailureReason;

  constructor(reason: RequestFailureReason, message: string, cause?: unknown) {
    super(message, { cause });
    this.reason = reason;
  }
}

/**
 * `fetch` as the whole app does it: through the person's proxy, with limits. Any status is an answer; no answer is a
 * `RequestFailure`, and a request that was called off fails with its signal's reason.
 */
export async function request(
  address: string | URL,
  { patient = false, publicOnly = false, signal, timeoutMs, ...init }: RequestOptions = {},
): Promise<Response> {
  const limit = timeoutMs === undefined ? undefined : timeLimit(timeoutMs);
  const signals = [signal, limit].filter((one) => one !== undefined);
  const operation = currentApiOperation();
  if (operation) operation.requests++;
  const { send } = await import('./send.ts');
  const sent = { ...init, signal: signals.length ? AbortSignal.any(signals) : undefined };
  try {
    return await send(address, sent, { patient, publicOnly });
  } catch (failure) {
    const answer = publicOnly ? undefined : await askAgain(new URL(address), sent, failure);
    if (answer) return answer;
    throw inWords(failure, new URL(address).host, signal);
  }
}

type AskElsewhere = (address: URL, init: RequestInit, code: string | undefined) => Promise<Response | undefined>;
let askElsewhere: AskElsewhere | undefined;

/** What is tried once more when no connection came about, as with a name that the system does not find. */
export const whenUnreachable = (ask: AskElsewhere): void => void (askElsewhere = ask);

/** A body that is read while it is sent cannot be sent again. */
async function askAgain(address: URL, init: RequestInit, failure: unknown) {
  const { code } = ((failure as Error).cause ?? {}) as NodeJS.ErrnoException;
  const isWhole = !init.body || typeof init.body === 'string' || ArrayBuffer.isView(init.body);
  return isWhole && !init.signal?.aborted ? askElsewhere?.(address, init, code) : undefined;
}

/** Reads an answer's body, but never more of it than `maxBytes`, whatever its sender claims. */
export async function readBody(answer: Response, maxBytes: number, signal?: AbortSignal): Promise<Buffer> {
  const chunks: Uint8Array[] = [];
  for await (const chunk of bodyOf(answer, maxBytes, signal)) chunks.push(chunk);
  return Buffer.concat(chunks);
}

/** The same piece by piece. */
export async function* bodyOf(answer: Response, maxBytes: number, signal?: AbortSignal): AsyncGenerator<Uint8Array> {
  const host = URL.canParse(answer.url) ? new URL(answer.url).host : 'The server';
  let size = 0;
  try {
    for await (const chunk of answer.body ?? []) {
      size += (chunk as Uint8Array).length;
      if (size > maxBytes) throw new RequestFailure('too-large', `${host} sent more than ${maxBytes} bytes.`);
      yield chunk as Uint8Array;
    }
  } catch (failure) {
    throw failure instanceof RequestFailure ? failure : inWords(failure, host, signal);
  }
}

function inWords(failure: unknown, host: string, signal?: AbortSignal): unknown {
  if (signal?.aborted) return signal.reason;
  const cause = (failure as Error).cause as NodeJS.ErrnoException | undefined;
  const late = (failure as Error).name === 'TimeoutError' || /TIMEOUT|TIMEDOUT/.test(cause?.code ?? '');
  if (late) return new RequestFailure('timeout', `${host} did not answer in time.`, failure);
  return new RequestFailure('offline', `${host} could not be reached${cause ? `: ${cause.message}` : '.'}`, failure);
}
