/*
 * Asks the service for the account behind a key and turns each outcome into a result instead of
 * throwing. A status of 401 or 403 speaks about the key, while other failures and unreadable
 * answers say only that the service could not tell.
 */
import { request } from '@vantora/system/http/request.ts';
import { z } from 'zod';

/** `usd`: what is left on it; null when the service does not say. */
export type KeyCheck =
  | { at: 'ok'; email: string | null; usd: number | null }
  | { at: 'refused'; reason: 'invalid' | 'no_access' | 'unavailable' | 'offline' };

const limitMs = 15_000;
const answer = z.object({
  data: z.object({
    username: z.string().min(1),
    email: z
      .string()
      .nullish()
      .transform((email) => email?.trim() || null),
    balance_usd: z.number().nullish(),
  }),
});

/** Asks the service whether it takes the key, and whose it is. */
export async function checkZentrikKey(address: string, key: string, fetch = request): Promise<KeyCheck> {
  const refused = (reason: (KeyCheck & { at: 'refused' })['reason']): KeyCheck => ({ at: 'refused', reason });
  try {
    const response = await fetch(`${address}/v3/account`, {
      headers: { accept: 'application/json', 'x-api-key': key },
      redirect: 'error',
      timeoutMs: limitMs,
    });
    if (response.status === 401) return refused('invalid');
    if (response.status === 403) return refused('no_access');
    const { data } = answer.safeParse(response.ok ? await response.json().catch(() => undefined) : undefined);
    if (!data) return refused('unavailable');
    // A missing balance becomes null, which must stay apart from 0, a key with nothing left.
    const { balance_usd: usd = null, email } = data.data;
    return { at: 'ok', email, usd };
  } catch (failure) {
    // A timeout counts as a service that is unavailable, and other failures to get an answer as
    // being offline.
    return refused((failure as { reason?: unknown }).reason === 'timeout' ? 'unavailable' : 'offline');
  }
}
