/*
 * Reads lists of voices from the service, page by page. `createVoicePages` hands the shape of a
 * row to `createServicePages`; `read` builds the address from a type and a token, and `readAll`
 * calls it with each `next` until that is null or the limit of pages is reached. Refusals are
 * returned as values, not thrown.
 */
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import { z } from 'zod';
import type { Refused } from '../reply.ts';
import { createServicePages, type PageParts } from '../servicePages.ts';

/** Voices made from the person's own recordings, those that everybody has, and those of the catalogue. */
export const voiceTypes = ['private', 'public', 'library'] as const;
export type VoiceType = (typeof voiceTypes)[number];

export interface VoicePage {
  voices: Voice[];
  next: string | null;
}

/**
 * Of these fields only `voice_id` can fail a row; a bad value in another falls back. Loose, so
 * that unlisted fields such as `failure_reason`, which `cloneRefusal` reads, are kept.
 */
const voice = z.looseObject({
  voice_id: z.string().min(1).max(200),
  name: z.string().max(300).catch('Voice'),
  language: z.string().max(60).optional().catch(undefined),
  gender: z.string().max(60).optional().catch(undefined),
  status: z.string().max(60).optional().catch(undefined),
  mode: z.string().max(60).optional().catch(undefined),
  preview_audio_url: z.url().optional().catch(undefined),
});

/**
 * `private` without a token gives `/v3/models/audio/voices?type=private`; `library` gives plain
 * `/v3/voices`.
 */
const pathOf = (type: VoiceType, token: string | null) => {
  const query = new URLSearchParams({ ...(type !== 'library' && { type }), ...(token && { token }) });
  const list = type === 'library' ? '/v3/voices' : '/v3/models/audio/voices';
  return query.size ? `${list}?${query}` : list;
};

const mostPages = 50;

/** Pages of voices; see `createServicePages`. */
export function createVoicePages(parts: PageParts) {
  const pages = createServicePages(voice as z.ZodType<Voice>, parts);
  async function read(
    type: VoiceType,
    token: string | null = null,
    signal?: AbortSignal,
  ): Promise<VoicePage | Refused> {
    const page = await pages.read(pathOf(type, token), signal);
    return 'rows' in page ? { voices: page.rows, next: page.next } : page;
  }
  return {
    read,
    /** Page after page. `warning`: where it ended before its end. */
    async readAll(type: VoiceType, signal?: AbortSignal): Promise<{ voices: Voice[]; warning?: string } | Refused> {
      const voices: Voice[] = [];
      let token: string | null = null;
      for (let count = 0; count < mostPages; count++) {
        const page: VoicePage | Refused = await read(type, token, signal);
        // A refusal of the first page is the whole answer. On the third, the voices of two pages
        // come back with a warning, unless the cause is `changed`: then what was gathered is
        // dropped.
        if ('answer' in page) return count && page.cause !== 'changed' ? { voices, warning: page.answer } : page;
        voices.push(...page.voices);
        token = page.next;
        if (token === null) break;
      }
      return { voices };
    },
    forget: pages.forget,
  };
}

export type VoicePages = ReturnType<typeof createVoicePages>;
