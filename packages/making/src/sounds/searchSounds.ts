/*
 * Asks Zentrik's sound route for effects or music that match a query and returns either the
 * candidates or a sentence that says why there are none. Each pass of one loop makes a signed-in
 * GET; a lost connection, a 429 or a 5xx leads to a pause and one more pass, and whatever else
 * comes back ends the search. Results leave through one closure that reports the outcome first,
 * whereas an abort and a JSON answer without a list are thrown.
 */
import type { ReadAccess } from '@vantora/account/access.ts';
import { signedInRequest, SignedOut } from '@vantora/account/signedInRequest.ts';
import type { FoundSound } from '@vantora/media/sounds/soundSaves.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { readBody } from '@vantora/system/http/request.ts';
import { track } from '@vantora/system/reports/track.ts';
import { setTimeout as wait } from 'node:timers/promises';
import type { Response } from 'undici';
import { z } from 'zod';

export interface SoundCandidate extends FoundSound {
  duration?: Seconds | null | undefined;
  description?: string | null | undefined;
  /** "by": whoever publishes it names its maker. */
  license?: string | undefined;
  credit?: string | undefined;
  source?: string | undefined;
  /** The open library that holds it; the maker's own sounds have none. */
  provider?: string | undefined;
}

export interface SoundQuery {
  query: string;
  type: 'sound_effects' | 'music';
  limit: number;
}

interface SearchParts {
  access: ReadAccess;
  signal: AbortSignal;
  pauseMs?: number;
}

const route = '/v3/audio/sounds';
const askMs = 20_000;
const mostAnswered = 4 * 1024 * 1024;
/** Of a sound that is worth a listen. */
const leastScore = '0.3';

const text = z.string().max(2000);
/**
 * Only `audio_url` has to be there. A text over 2000 characters in any field fails the whole
 * entry, not just that field.
 */
const candidate = z.object({
  id: text.optional(),
  name: text.optional(),
  ext: text.optional(),
  audio_url: text,
  duration: z.number().nullish(),
  description: text.nullish(),
  license: text.optional(),
  credit: text.optional(),
  source: text.optional(),
});
/** A damaged one costs itself alone. */
const candidates = z.array(z.unknown().transform((one) => candidate.safeParse(one).data));

type Outcome = 'ok' | 'empty' | 'busy' | 'signed_out' | 'refused' | 'offline' | 'blocked';
type Found = { data: SoundCandidate[] } | { answer: string };

const words = {
  offline: 'Zentrik’s sounds can’t be reached. Check the connection, then try again.',
  busy: 'Zentrik’s sound search is busy. Try again in a minute.',
  blocked:
    'Something on the way answered instead of Zentrik (a proxy, a firewall or a network’s sign-in page). Check the connection, then try again.',
};

/** Looks for sounds by what they are like. A search that meets a busy service is tried once more. */
export async function searchSounds(asked: SoundQuery, { access, pauseMs = 2000, signal }: SearchParts): Promise<Found> {
  const call = signedInRequest({ access, host: 'zentrikApi', timeoutMs: askMs, tag: 'sounds' });
  // Spreading `false` adds nothing, so a search for music goes out without `min_score`.
  const search = new URLSearchParams({
    ...{ query: asked.query, type: asked.type, limit: String(asked.limit) },
    ...(asked.type === 'sound_effects' && { min_score: leastScore }),
  });
  const began = Date.now();
  for (let tries = 1; ; tries++) {
    // Reports once for the whole search, not for each try: `duration_ms` counts from before the
    // first request and includes the pause.
    const seen = (outcome: Outcome, found: Found, status?: number): Found => {
      const troubles = { busy: status === 429 ? 'http_429' : 'http_5xx', offline: 'network', blocked: 'blocked' };
      // Outcomes without an entry, such as `ok` or `refused`, give undefined here, and the report
      // then has no `kind`.
      const kind = (troubles as Partial<Record<Outcome, string>>)[outcome];
      track('desktop_sound_searched', {
        ...{ source: 'zentrik', outcome, tries, duration_ms: Date.now() - began },
        ...(kind !== undefined && { kind }),
        ...(status !== undefined && { status }),
      });
      return found;
    };
    let response: Response | undefined;
    try {
      ({ response } = await call('GET', `${route}?${search}`, undefined, { signal }));
    } catch (failure) {
      // An abort has to leave here; otherwise it would pass for a lost connection and be answered
      // as offline. Failures other than `SignedOut` leave `response` undefined, which is what the
      // retry below goes by.
      signal.throwIfAborted();
      if (failure instanceof SignedOut) return seen('signed_out', { answer: failure.message });
    }
    const status = response?.status;
    const isBusy = status !== undefined && (status === 429 || status >= 500);
    if (!response || isBusy) {
      // The body is given up unread, so that it doesn't hold its connection during the pause.
      await response?.body?.cancel();
      // The first pass has `tries` 1 and waits; the second has 2 and returns, so no search makes
      // more than two requests.
      if (tries > 1)
        return seen(response ? 'busy' : 'offline', { answer: response ? words.busy : words.offline }, status);
      await wait(pauseMs, undefined, { signal });
      continue;
    }
    if (!response.ok) {
      await response.body?.cancel();
      const isTurnedAway = status === 401 || status === 403;
      const answer = isTurnedAway
        ? `Zentrik turned the sign-in away (${status}). ${new SignedOut().message}`
        : `Zentrik refused the search (${status}).`;
      return seen(isTurnedAway ? 'signed_out' : 'refused', { answer }, status);
    }
    const answer = parse(String(await readBody(response, mostAnswered, signal)));
    // A successful status with a body that isn't JSON, such as a sign-in page in HTML, ends here.
    // JSON of another shape goes on and throws below.
    if (answer === undefined) return seen('blocked', { answer: words.blocked });
    const listed = z.object({ data: candidates }).safeParse(answer).data;
    if (!listed) throw new Error('Zentrik’s answer held no sound list.');
    // Damaged entries arrive as undefined: of three with one lacking its `audio_url`, two are
    // left. If none is left, the outcome is `empty`.
    const data = listed.data.filter((one) => one !== undefined);
    return seen(data.length ? 'ok' : 'empty', { data });
  }
}

/**
 * JSON has no undefined, so that value can stand for text that didn't parse; a plain `null` is
 * still an answer.
 */
function parse(answer: string): unknown {
  try {
    return JSON.parse(answer);
  } catch {
    return undefined;
  }
}
