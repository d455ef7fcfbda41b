/*
 * Reads presenters and their looks from the service page by page, and searches, pictures and
 * chooses among them. Each row goes through a zod schema that gives up an odd detail rather than
 * the row. A refusal from the service travels back as an object with `answer` instead of being
 * thrown, so callers test for that before they use a list. Avatars and looks have a page reader
 * each, and `forget` has to clear both.
 */
import { readBody, request } from '@vantora/system/http/request.ts';
import { z } from 'zod';
import type { Refused } from '../reply.ts';
import { createServicePages, type PageParts } from '../servicePages.ts';

/**
 * Text that is too long or of another type becomes undefined and does not fail the row it stands
 * in.
 */
const word = z.string().max(300).optional().catch(undefined);
/**
 * Only a bad `id` makes a row invalid, because the other fields can each fall back to something.
 */
const avatar = z.object({
  id: z.string().min(1).max(200),
  name: z.string().max(300).catch(''),
  gender: word,
  preview_image_url: z.url().optional().catch(undefined),
  default_voice_id: word,
  looks_count: z.number().optional().catch(undefined),
  created_at: z.number().optional().catch(undefined),
});
const look = z.object({
  id: z.string().min(1).max(200),
  name: z.string().max(300).catch('Look'),
  preview_image_url: z.url().optional().catch(undefined),
  status: word,
  preferred_orientation: z.enum(['landscape', 'portrait', 'square']).optional().catch(undefined),
  supported_api_engines: z.array(z.string()).catch([]),
});

export type Avatar = z.infer<typeof avatar>;
export type Look = z.infer<typeof look>;

interface AvatarWish {
  words?: string | undefined;
  gender?: string | undefined;
  /**
   * Counts in the list left after filtering, as does `offset`; neither has to do with the
   * service's own pages.
   */
  limit: number;
  offset: number;
}

const pageSize = 100;
/**
 * With 100 rows asked for on a page, 20 pages make at most 2000 avatars of each ownership.
 */
const mostPages = { private: 20, public: 20 };
const pictureBytes = 8 * 2 ** 20;

/** Presenters that speak a script: the person's own, and those of the maker. */
export function createAvatarLibrary(parts: PageParts) {
  const lists = createServicePages(avatar as z.ZodType<Avatar>, parts);
  const looks = createServicePages(look as z.ZodType<Look>, parts);

  // Follows the service's tokens from page to page. A refusal on any page is returned at once, and
  // the rows found before it are given up.
  async function all(ownership: 'private' | 'public', signal: AbortSignal): Promise<Avatar[] | Refused> {
    const found = new Map<string, Avatar>();
    let token: string | null = null;
    for (let page = 0; page < mostPages[ownership]; page++) {
      const query = new URLSearchParams({ ownership, limit: String(pageSize), ...(token !== null && { token }) });
      const answer = await lists.read(`/v3/avatars?${query}`, signal);
      if ('answer' in answer) return answer;
      // An avatar that comes again on a later page keeps its first row and its first place in the
      // order.
      for (const row of answer.rows) if (!found.has(row.id)) found.set(row.id, row);
      // A token that repeats itself would bring the same page again until the limit, so it ends
      // the reading just as a missing one does.
      if (answer.next === null || answer.next === token) break;
      token = answer.next;
    }
    return [...found.values()];
  }

  /** Those that can speak. */
  async function looksOf(group: string, signal: AbortSignal): Promise<Look[] | Refused> {
    const answer = await looks.read(`/v3/avatars/looks?${new URLSearchParams({ group_id: group })}`, signal);
    // Only an explicit `failed` is left out; a look without a status stays.
    return 'answer' in answer ? answer : answer.rows.filter(({ status }) => status !== 'failed');
  }

  return {
    /** The person's own first. What no word finds is shown all the same, by picture. */
    async find({ gender, limit, offset, words = '' }: AvatarWish, signal: AbortSignal) {
      const [stock, own] = await Promise.all([all('public', signal), all('private', signal)]);
      if ('answer' in stock) return stock;
      // Without the public list there is no answer, but a refusal of the person's own list just
      // counts as empty. Where a gender is asked for, avatars that state none drop out.
      const rows = [...('answer' in own ? [] : own), ...stock].filter(
        (one) => !gender || one.gender?.toLowerCase() === gender.toLowerCase(),
      );
      const query = words.trim().toLowerCase();
      const parts = query.split(/\s+/).filter(Boolean);
      // Each word has to occur somewhere in the name, in any order: `anna red` finds `Red Dress
      // Anna`. With no words `every` is true for all rows, so nothing is filtered. A whole id also
      // matches.
      const matches = rows.filter(
        ({ id, name }) => id.toLowerCase() === query || parts.every((part) => name.toLowerCase().includes(part)),
      );
      const offered = matches.length ? matches : rows;
      // Of 35 offered, offset 20 and limit 10 give ten rows, and 35 > 30 says there are more. An
      // offset past the end gives an empty page and no more.
      const page = offered.slice(offset, offset + limit);
      return {
        page,
        more: offered.length > offset + page.length,
        ...(parts.length > 0 &&
          !matches.length && { note: 'No avatar name matched those words; these are all of them, by picture.' }),
      };
    },

    /** The person's own. */
    own: async (signal: AbortSignal) => all('private', signal),
    /** The maker's, for people who choose by a face. */
    stock: async (signal: AbortSignal) => {
      const rows = await all('public', signal);
      return 'answer' in rows ? rows : rows.filter(({ preview_image_url: picture }) => picture);
    },
    looksOf,
    forget() {
      lists.forget();
      looks.forget();
    },

    /** Nothing where there is none, or it does not come. */
    async pictureOf(
      { preview_image_url: link }: Pick<Avatar, 'preview_image_url'>,
      signal: AbortSignal,
    ): Promise<Buffer | undefined> {
      if (!link) return undefined;
      try {
        // A link that redirects counts as a failure and so gives no picture.
        const response = await request(link, { signal, timeoutMs: 20_000, redirect: 'error' });
        return response.ok ? await readBody(response, pictureBytes, signal) : undefined;
      } catch {
        // A request that was called off must not look like a missing picture, so the abort is
        // thrown on and only other failures become undefined.
        signal.throwIfAborted();
        return undefined;
      }
    },

    /** The look that fits the film and the engine best. */
    async chooseLook(
      group: string,
      { aspect, engine }: { aspect: string; engine?: string | undefined },
      signal: AbortSignal,
    ): Promise<Look | Refused> {
      const offered = await looksOf(group, signal);
      if ('answer' in offered) return offered;
      const wanted = orientationOf(aspect);
      // The engine weighs more than the shape: a look that knows the engine but lies the wrong way
      // scores 2, and one that only lies right scores 1. Without an engine all looks get the 2,
      // and orientation decides.
      const score = (one: Look) =>
        (!engine || one.supported_api_engines.includes(engine) ? 2 : 0) +
        (one.preferred_orientation === wanted ? 1 : 0);
      // The sort is stable, so looks with equal scores keep the service's order. An empty list
      // leaves `best` undefined and leads to the refusal below.
      const [best] = offered.toSorted((one, other) => score(other) - score(one));
      return best ?? { answer: 'That avatar has no look ready to speak in. Pick another one.' };
    },
  };
}

export type AvatarLibrary = ReturnType<typeof createAvatarLibrary>;

export function orientationOf(aspect: string): NonNullable<Look['preferred_orientation']> {
  // `9:16` gives 9 and 16 and so `portrait`; `1:1` gives `square`.
  const [wide = 16, high = 9] = aspect.split(':').map(Number);
  return wide === high ? 'square' : wide > high ? 'landscape' : 'portrait';
}
