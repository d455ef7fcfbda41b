/*
 * Sends signed-in requests about public pages and hands back the `data` of a good answer. That
 * value is unchecked, so callers put it through a schema of their own. An unreachable service, an
 * ended sign-in and a refusing status each become a `ShareLinkFailed`, with a reason that tells
 * them apart.
 */
import type { ReadAccess } from '@vantora/account/access.ts';
import { Offline, SignedOut, signedInRequest } from '@vantora/account/signedInRequest.ts';
import { readBody } from '@vantora/system/http/request.ts';
import { z } from 'zod';
import { ShareLinkFailed } from './shareLinkFailed.ts';

const timeoutMs = 30_000;
const answer = z.object({ data: z.unknown() });
const refusal = z.object({ data: z.object({ reason: z.string() }) });

interface Words {
  /** For when the service cannot be reached. */
  offline: string;
  /**
   * Without it a 404 gets the general refusal below.
   */
  notTheirs?: string;
}

/** Calls about public pages. What fails is a `ShareLinkFailed` in the words of whoever asks. */
export function createShareCall(access: ReadAccess) {
  const call = signedInRequest({ access, host: 'zentrikApi', timeoutMs, tag: 'share' });
  return async (method: string, path: string, body: object | undefined, words: Words): Promise<unknown> => {
    const { response } = await call(method, path, body).catch((failure: unknown) => {
      if (failure instanceof Offline) throw new ShareLinkFailed(words.offline, 'offline', failure);
      // Failures of other kinds pass through unchanged.
      if (!(failure instanceof SignedOut)) throw failure;
      throw new ShareLinkFailed('Your sign-in has expired. Sign in again, then share.', 'expired', failure);
    });
    const told: unknown = await readBody(response, 1 << 20).then(
      (bytes) => (bytes.length ? JSON.parse(String(bytes)) : {}),
      () => ({}),
    );
    // Undefined when the answer has no `data`; the caller's schema decides whether that matters.
    if (response.ok) return answer.safeParse(told).data?.data;
    if (response.status === 404 && words.notTheirs) throw new ShareLinkFailed(words.notTheirs, 'not-theirs');
    if (response.status === 401)
      throw new ShareLinkFailed('Your sign-in has expired. Sign in again, then share.', 'expired');
    // The service's own reason if it gave one in the expected form, else `refused`.
    const reason = refusal.safeParse(told).data?.data.reason ?? 'refused';
    throw new ShareLinkFailed("Zentrik didn't do that for this account. Try again in a moment.", reason);
  };
}

export type ShareCall = ReturnType<typeof createShareCall>;
