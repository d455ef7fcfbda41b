/*
 * Lets a phone record a take by way of a code and brings the recording back. `begin` gets the code
 * and the page to open, `stateOf` is asked with that code until the take is done, and `fetch`
 * downloads it for the caller's `use`. No session is kept here: the code carries everything from
 * one call to the next.
 */
import type { Payer } from '@vantora/account/paying/payer.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { type Data, readAnswer } from '../postJson.ts';
import { offlineWords, refusalWords } from '../refusalWords.ts';
import type { Refused } from '../reply.ts';
import { DownloadFailure } from '../resumableDownload.ts';
import { type DownloadParts, withDownload } from '../withDownload.ts';

const source = 'vantora-desktop';
const usualSeconds: Seconds = 1200;
/**
 * The code becomes part of a request path, so slashes, dots and spaces are kept out.
 */
const code = z.string().regex(/^[\w-]{4,128}$/);
/**
 * An unknown status reads as `waiting`, so a caller that polls simply asks again.
 */
const session = z.object({
  status: z.enum(['waiting', 'recording', 'done', 'ended']).catch('waiting'),
  download_url: z.string().optional().catch(undefined),
});

interface PhoneParts extends Omit<DownloadParts, 'signal'> {
  payer: () => Payer | undefined;
}

/** The person's phone records them; its camera is the better one. */
export function createPhoneTakes({ payer, serviceAddress }: PhoneParts) {
  async function ask(path: string, signal: AbortSignal, body?: object): Promise<Data | Refused> {
    // Having no payer and a request that throws both end as undefined, and so as the offline
    // answer.
    const response = await payer()
      ?.read({ path, signal, ...(body && { method: 'POST', body }) })
      .catch(() => undefined);
    if (!response) return { answer: offlineWords };
    const { data, error } = await readAnswer(response);
    return response.ok && data ? data : refusalWords(response.status, error, true);
  }
  const sessionOf = async (given: string, signal: AbortSignal) => {
    // `parse` throws on a malformed code, before any request is made.
    const answer = await ask(`/v1/qr_code/${code.parse(given)}`, signal);
    return 'answer' in answer ? (answer as Refused) : session.parse(answer);
  };

  return {
    /** What the phone is to open, for a while. */
    async begin(language: string, signal: AbortSignal) {
      const answer = await ask('/v1/qr_code/create', signal, { source });
      if ('answer' in answer) return answer as Refused;
      const { duration_in_sec: lasts, mobile_code: made, page_url: page } = answer;
      const address = await serviceAddress();
      // The code is checked with the same pattern that `sessionOf` applies later, so one that
      // `begin` hands out can be asked about.
      if (!code.safeParse(made).success || !address) return { answer: 'No code came back.' };
      // A missing or relative page falls back to `/phone-recording` at the service's address.
      const url = new URL(typeof page === 'string' && URL.canParse(page) ? page : '/phone-recording', address);
      // `set` replaces a parameter of the same name that the page already carries, so none appears
      // twice.
      for (const [name, value] of Object.entries({ code: String(made), from: source, scriptLang: language }))
        url.searchParams.set(name, value);
      return {
        code: String(made),
        url: url.href,
        seconds: typeof lasts === 'number' && lasts > 0 ? lasts : usualSeconds,
      };
    },

    async stateOf(given: string, signal: AbortSignal) {
      const now = await sessionOf(given, signal);
      return 'answer' in now ? now : { state: now.status };
    },

    /** Fetches what was recorded; the file is gone once `use` has settled. */
    async fetch<Result>(given: string, signal: AbortSignal, use: (file: string, name: string) => Promise<Result>) {
      const now = await sessionOf(given, signal);
      if ('answer' in now) return now;
      if (now.status !== 'done') return { answer: 'The phone has not sent a recording yet.' };
      // Cuts off the milliseconds and turns `T` and colons into hyphens, since Windows allows no
      // colon in a file name: `…T03:04:05.678Z` ends as `…-03-04-05`.
      const stamp = new Date().toISOString().slice(0, 19).replaceAll(/[T:]/g, '-');
      const nameOf = ({ pathname }: URL) => `Phone take ${stamp}${/\.webm$/i.test(pathname) ? '.webm' : '.mp4'}`;
      try {
        // The `await` is needed: without it a rejected download would bypass the `catch` below.
        return await withDownload(now.download_url, nameOf, { serviceAddress, signal }, async ({ file, name }) =>
          use(file, name),
        );
      } catch (failure) {
        // Cancelling, and errors from `use` that are no `DownloadFailure`, go on to the caller;
        // failed downloads become an answer to show.
        if (signal.aborted || !(failure instanceof DownloadFailure)) throw failure;
        return {
          answer:
            failure.code === 'too-large'
              ? 'This recording is too large to fetch. Record a shorter one.'
              : 'The recording could not be fetched from Zentrik. Check your connection, then try again.',
        };
      }
    },
  };
}
