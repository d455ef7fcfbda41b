import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { type RequestOptions, request } from '@vantora/system/http/request.ts';
import type { Response } from 'undici';

import type { Access, HostKey, ReadAccess } from './access.ts';

export class Offline extends Refusal {
  constructor(cause?: unknown) {
    super('Zentrik can’t be reached. Check your connection, then try again.', { cause });
  }
}

export class SignedOut extends Refusal {
  constructor() {
    super('You’re signed out. Sign in with your Zentrik account, then try again.');
  }
}

interface SignedInOptions {
  access: ReadAccess;
  host?: HostKey;
  /** For one exchange; a function says what is left until a deadline. */
  timeoutMs: number | (() => number);
  /** Names the caller in the log. */
  tag: string;
  headers?: Record<string, string>;
  fetch?: typeof request;
}

interface CallOptions {
  headers?: Record<string, string>;
  signal?: AbortSignal;
  /** Stands for a path in the log that holds a secret. */
  label?: string;
  /** The answer may be a redirect, which the caller follows itself: without the proof of who asks. */
  mayLead?: boolean;
}

/** The connection's own limit on silence. Who allows a call more time expects the service to work that long. */
const silenceMs = 60_000;

/**
 * Calls in the name of the signed-in person. A token that is refused is renewed, once. `body` is sent as JSON, or as the
 * bytes that it is; a function makes it anew for each try. Fails with `Offline` or `SignedOut`; every other answer is the caller's.
 */
export function signedInRequest({
  access,
  host = 'zentrik',
  timeoutMs,
  tag,
  headers: always = {},
  fetch = request,
}: SignedInOptions) {
  async function send(
    account: Access,
    method: string,
    path: string,
    body: unknown,
    { headers, label = path, mayLead = false, signal }: CallOptions,
  ) {
    const left = typeof timeoutMs === 'function' ? Math.floor(timeoutMs()) : timeoutMs;
    if (left <= 0) throw new Offline(new DOMException('The deadline passed.', 'TimeoutError'));
    const options: RequestOptions = {
      method,
      headers: headersFor(account.token, { ...always, ...headers }, body !== undefined),
      redirect: mayLead ? 'manual' : 'error',
      timeoutMs: left,
      patient: left > silenceMs,
    };
    if (body !== undefined) options.body = bodyOf(body);
    if (signal) options.signal = signal;
    try {
      return await fetch(account[host] + path, options);
    } catch (failure) {
      if (signal?.aborted) throw failure;
      console.warn(`[${tag}] ${method} ${label} failed:`, (failure as Error).name);
      throw new Offline(failure);
    }
  }

  return async (
    method: string,
    path: string,
    body?: unknown,
    options: CallOptions = {},
  ): Promise<{ response: Response; owner: string | null }> => {
    let refused: string | undefined;
    for (;;) {
      const account = await access(refused).catch((failure: unknown) => {
        throw (failure as Error).name === 'AccountUnreachable' ? new Offline(failure) : failure;
      });
      if (!account || account.token === refused) throw new SignedOut();
      const content: unknown = typeof body === 'function' ? await (body as () => unknown)() : body;
      const response = await send(account, method, path, content, options);
      if (response.status !== 401 || refused !== undefined) return { response, owner: account.owner };
      await response.body?.cancel();
      refused = account.token;
    }
  };
}

/** Bytes are sent as they are, all else as JSON. */
export const bodyOf = (body: unknown): Uint8Array | string =>
  body instanceof Uint8Array ? body : JSON.stringify(body);

/** Whoever calls, the proof is the account's own. */
function headersFor(token: string, given: Record<string, string>, hasBody: boolean): Record<string, string> {
  const own = Object.entries(given).filter(([name]) => name.toLowerCase() !== 'authorization');
  return {
    ...(hasBody && { 'content-type': 'application/json' }),
    ...Object.fromEntries(own),
    authorization: `Bearer ${token}`,
  };
}
