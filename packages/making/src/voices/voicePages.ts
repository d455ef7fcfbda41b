import type { Payer } from '@vantora/account/paying/payer.ts';
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { z } from 'zod';
import { readPage } from '../postJson.ts';
import { offlineWords, refusalWords } from '../refusalWords.ts';
import type { Refused } from '../reply.ts';

/** Voices made from the person's own recordings, those that everybody has, and those of the catalogue. */
export const voiceTypes = ['private', 'public', 'library'] as const;
export type VoiceType = (typeof voiceTypes)[number];

export interface VoicePage {
  voices: Voice[];
  next: string | null;
}

const voice = z.looseObject({
  voice_id: z.string().min(1).max(200),
  name: z.string().max(300).catch('Voice'),
  language: z.string().max(60).optional().catch(undefined),
  gender: z.string().max(60).optional().catch(undefined),
  status: z.string().max(60).optional().catch(undefined),
  mode: z.string().max(60).optional().catch(undefined),
  preview_audio_url: z.url().optional().catch(undefined),
});

const freshMs = 10 * 60_000;
const usualHoldMs = 5_000;
const longestHoldMs = 60_000;
const pageMs = 20_000;
const unreadable: Refused = { answer: "Zentrik's voice list couldn't be read.", cause: 'unreadable' };

const pathOf = (type: VoiceType, token: string | null) => {
  const query = new URLSearchParams({ ...(type !== 'library' && { type }), ...(token && { token }) });
  const list = type === 'library' ? '/v3/voices' : '/v3/models/audio/voices';
  return query.size ? `${list}?${query}` : list;
};

/**
 * Pages of voices, asked for once in a while. A service that has had enough is left alone for as long as it says. `who`:
 * whoever pays now; what one account may hear is not told to the next.
 */
export function createVoicePages({ payer, who }: { payer: () => Payer | undefined; who: () => string | undefined }) {
  const known = new Map<string, { at: number; page: VoicePage }>();
  const held = new Map<string, { until: number; answer: Refused }>();

  async function ask(path: string, paying: Payer, signal?: AbortSignal): Promise<VoicePage | Refused> {
    const limit = AbortSignal.any([timeLimit(pageMs), ...(signal ? [signal] : [])]);
    const response = await paying.read({ path, signal: limit }).catch(() => undefined);
    signal?.throwIfAborted();
    if (!response) return { answer: offlineWords, cause: 'offline' };
    const { error, next, rows } = await readPage(response);
    if (!response.ok) {
      const answer = { ...refusalWords(response.status, error, true), status: response.status };
      const seconds = Number(response.headers.get('retry-after') ?? Number.NaN);
      const pause = Math.min(longestHoldMs, Number.isFinite(seconds) ? seconds * 1000 : usualHoldMs);
      if (response.status === 429) held.set(`${who()} ${path}`, { until: Date.now() + pause, answer });
      return answer;
    }
    const voices = z.array(voice).safeParse(rows);
    return voices.success ? { voices: voices.data as Voice[], next } : unreadable;
  }

  return {
    async read(type: VoiceType, token: string | null = null, signal?: AbortSignal): Promise<VoicePage | Refused> {
      const paying = payer();
      if (!paying) return { answer: 'Sign in to hear the voices.', need: 'key' };
      const path = pathOf(type, token);
      const key = `${who()} ${path}`;
      const hold = held.get(key);
      if (hold && hold.until > Date.now()) return hold.answer;
      const before = known.get(key);
      if (before && Date.now() - before.at < freshMs) return before.page;
      const page = await ask(path, paying, signal);
      if (`${who()} ${path}` !== key)
        return { answer: 'Your account or API key changed. Refresh voices to try again.', cause: 'changed' };
      if ('voices' in page) known.set(key, { at: Date.now(), page });
      return page;
    },
    /** One was made, or is ready now. */
    forget: () => known.clear(),
  };
}

export type VoicePages = ReturnType<typeof createVoicePages>;
