import type { Payer } from '@vantora/account/paying/payer.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { z } from 'zod';
import { readPage } from './postJson.ts';
import { offlineWords, refusalWords } from './refusalWords.ts';
import type { Refused } from './reply.ts';

export interface PageParts {
  payer: () => Payer | undefined;
  /** Whoever pays now; what one account may see is not told to the next. */
  who: () => string | undefined;
}

const freshMs = 10 * 60_000;
const usualHoldMs = 5_000;
const longestHoldMs = 60_000;
const pageMs = 20_000;

/** Lists of a service, page by page, each asked for once in a while. A service that has had enough is left alone. */
export function createServicePages<Row>(row: z.ZodType<Row>, { payer, who }: PageParts) {
  type Page = { rows: Row[]; next: string | null };
  const known = new Map<string, { at: number; page: Promise<Page | Refused> }>();
  const held = new Map<string, { until: number; answer: Refused }>();

  async function ask(key: string, path: string, paying: Payer): Promise<Page | Refused> {
    const response = await paying.read({ path, signal: timeLimit(pageMs) }).catch(() => undefined);
    if (!response) return { answer: offlineWords, cause: 'offline' };
    const { error, next, rows } = await readPage(response);
    if (response.ok) {
      if (!Array.isArray(rows)) return { answer: "Zentrik's list couldn't be read.", cause: 'unreadable' };
      // One entry that makes no sense does not hide the others.
      return { rows: rows.flatMap((one) => row.safeParse(one).data ?? []), next };
    }
    const refused = refusalWords(response.status, error, true);
    // Nobody pays for a list.
    const words = refused.cause === 'busy' && { answer: 'Zentrik is busy. Try again in a few minutes.' };
    const answer = { ...refused, ...words, status: response.status };
    const seconds = Number(response.headers.get('retry-after') ?? Number.NaN);
    const pause = Math.min(longestHoldMs, Number.isFinite(seconds) ? seconds * 1000 : usualHoldMs);
    if (response.status === 429) held.set(key, { until: Date.now() + pause, answer });
    return answer;
  }

  return {
    async read(path: string, signal?: AbortSignal): Promise<Page | Refused> {
      const paying = payer();
      if (!paying) return { answer: 'Sign in with your Zentrik account first.', need: 'key' };
      const key = `${who()} ${path}`;
      const hold = held.get(key);
      if (hold && hold.until > Date.now()) return hold.answer;
      const before = known.get(key);
      const isFresh = before && Date.now() - before.at < freshMs;
      // Whoever asks meanwhile gets the same answer.
      const asked = isFresh ? before.page : ask(key, path, paying);
      if (!isFresh) known.set(key, { at: Date.now(), page: asked });
      const page = await asked;
      if ('answer' in page) known.delete(key);
      signal?.throwIfAborted();
      if (`${who()} ${path}` !== key)
        return { answer: 'Your account or API key changed. Refresh the list to try again.', cause: 'changed' };
      return page;
    },
    /** There is something new in it. */
    forget: () => known.clear(),
  };
}
