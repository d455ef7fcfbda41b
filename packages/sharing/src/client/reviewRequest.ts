/*
 * Sends a signed-in request to the review service and unwraps its answer. The path first gets the
 * parameters that tell what the app can do, then the body is read under a size limit, and the
 * status decides between the data and a `ReviewFailed`. Being offline or signed out is turned into
 * that same error, while other failures of the request pass through unchanged.
 */
import type { ReadAccess } from '@vantora/account/access.ts';
import { Offline, SignedOut, signedInRequest } from '@vantora/account/signedInRequest.ts';
import { readBody } from '@vantora/system/http/request.ts';
import type { Response } from 'undici';
import { z } from 'zod';
import { ReviewFailed } from './reviewFailed.ts';

const timeoutMs = 30_000;
/**
 * 16 MiB, or 16,777,216 bytes.
 */
const largestAnswer = 16 * 2 ** 20;

const answer = z.object({ data: z.unknown() });
const refusal = z.object({ data: z.looseObject({ reason: z.string() }) });

interface CallOptions {
  headers?: Record<string, string>;
  /** Stands for the path in the log, where that holds a share token. */
  label?: string;
}

/** Answers what the service sends as `data`; everything else is a `ReviewFailed`. */
export type ReviewCall = (method: string, path: string, body?: unknown, options?: CallOptions) => Promise<unknown>;

export function createReviewCall(access: ReadAccess): ReviewCall {
  const call = signedInRequest({ access, host: 'zentrikApi', timeoutMs, tag: 'review' });
  return async (method, path, body, options = {}) => {
    const { response } = await call(method, decorated(method, path), body, options).catch((failure: unknown) => {
      if (failure instanceof Offline) throw new ReviewFailed(0, 'offline', { cause: failure });
      throw failure instanceof SignedOut ? new ReviewFailed(401, 'login_required', { cause: failure }) : failure;
    });
    const told = await bodyOf(response);
    // An empty or unreadable body of a successful answer gives null, so calls without a result
    // need no special case.
    if (response.ok) return answer.safeParse(told).data?.data ?? null;
    // The reason is split off and the remaining fields become the details, where `correctedBody`
    // finds the revision of a conflict.
    const { reason = '', ...details } = refusal.safeParse(told).data?.data ?? {};
    throw new ReviewFailed(response.status, reason, { details, retryAfterMs: waitOf(response) });
  };
}

/** Tells the service that this app resolves comments by itself once they are done, and can open archives. */
function decorated(method: string, path: string): string {
  // Splits at the first question mark only: `a?b=1` gives `a` and `b=1`.
  const [place = '', query = ''] = path.split(/\?(.*)/s);
  if (method === 'GET' && /^\/v1\/vantora\/projects\/[^/]+\/storyboard$/.test(place)) return path;
  const wanted = new URLSearchParams(query);
  wanted.set('review_lifecycle', 'completion-v1');
  if (/^\/v1\/vantora\/reviews\/[^/]+\/(open|versions\/[^/]+\/files)$/.test(place))
    wanted.set('archives', 'snipfold-v1');
  return `${place}?${wanted}`;
}

async function bodyOf(response: Response): Promise<unknown> {
  try {
    return JSON.parse(String(await readBody(response, largestAnswer)));
  } catch (failure) {
    // Text that is not JSON leaves the status to decide; a failed read counts as offline.
    if (failure instanceof SyntaxError) return undefined;
    throw new ReviewFailed(0, 'offline', { cause: failure });
  }
}

function waitOf(response: Response): number | undefined {
  const told = response.headers.get('retry-after');
  // Takes seconds or a date: `120` gives 120000 ms. Zero, a past date or an unreadable value ends
  // as undefined.
  const ms = told === null ? Number.NaN : Number(told) * 1000 || Date.parse(told) - Date.now();
  return ms > 0 ? ms : undefined;
}
