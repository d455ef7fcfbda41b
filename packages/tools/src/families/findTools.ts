/*
 * Searches what is ready for use: voices, avatars, sound effects and music, all behind one tool.
 * The `kind` picks a search from a small table, and the remaining input travels to it as one
 * `Wish`, from which each search takes the fields it knows. Avatars come back as numbered pictures
 * with a matching list, the others as their search answers. The tool is offered on condition of
 * being signed in.
 */
import type { AvatarLibrary } from '@vantora/making/avatars/avatarLibrary.ts';
import type { SoundQuery } from '@vantora/making/sounds/searchSounds.ts';
import { findVoices } from '@vantora/making/voices/findVoices.ts';
import type { VoicePages } from '@vantora/making/voices/voicePages.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { makeStrip } from '../preview/filmStrip.ts';
import { type ToolAnswer, type ToolCall, type ToolFamily, tool } from '../tool.ts';

interface FindParts {
  voices: { pages: VoicePages };
  avatars: { library: AvatarLibrary };
  findSounds: (project: Folder, asked: SoundQuery, signal: AbortSignal) => Promise<object>;
  isSignedIn: () => Promise<boolean>;
}

/**
 * One shape for all four kinds, after the defaults are in: `limit` is a number here even though
 * the tool's input may leave it out.
 */
interface Wish {
  query?: string | undefined;
  language?: string | undefined;
  gender?: 'female' | 'male' | undefined;
  limit: number;
  offset: number;
  stock_token?: string | undefined;
}

/**
 * The schema allows up to 50 for voices and avatars, so the lower bound for sounds and music is
 * applied when searching: a limit of 50 becomes 5 and is not refused.
 */
const mostSounds = 5;

/** What the maker's service has ready: who could speak, and what could be heard. Nothing of it costs. */
export function buildFindTools({ avatars, findSounds, isSignedIn, voices }: FindParts): ToolFamily {
  // Called once for each type when the tools are built; the function it returns remembers the
  // type.
  const soundsOf =
    (type: SoundQuery['type']) =>
    async ({ limit, query }: Wish, { project, signal }: ToolCall): Promise<ToolAnswer> => {
      // The schema trims the query, so one of blanks arrives empty and is refused here like a
      // missing one.
      if (!query) throw new Refusal(`Give a query: what the ${type === 'music' ? 'music' : 'sound'} is like.`);
      return findSounds(project, { query, limit: Math.min(limit, mostSounds), type }, signal);
    };

  async function presenters({ gender, limit, offset, query: words }: Wish, { signal }: ToolCall): Promise<ToolAnswer> {
    const found = await avatars.library.find({ words, gender, limit, offset }, signal);
    if ('answer' in found) throw new Refusal(found.answer);
    const { page, ...more } = found;
    // Pictures load at the same time but keep the order of the page, which the numbering below
    // depends on.
    const pictures = await Promise.all(page.map(async (one) => avatars.library.pictureOf(one, signal)));
    // The label is the avatar's place on the page, not in the strip. If the second of three has no
    // picture, the strip shows 1 and 3, which still agree with `n` in the rows. Filtering before
    // numbering would break that.
    const seen = pictures.flatMap((picture, at) => (picture ? [{ label: String(at + 1), picture }] : []));
    // `n` starts at 1 on each page, whatever the offset, so `avatar_group_id` is what identifies
    // an avatar across pages.
    const rows = page.map(({ default_voice_id, gender: is, id, name }, at) => ({
      n: at + 1,
      avatar_group_id: id,
      ...{ name, gender: is ?? null, default_voice_id: default_voice_id ?? null },
    }));
    const text = { type: 'text' as const, text: JSON.stringify({ avatars: rows, ...more }) };
    // A strip is made when there is at least one picture; the text follows in either case.
    return { parts: [...(seen.length ? [await makeStrip(seen, { width: 4, height: 3 })] : []), text] };
  }

  // The keys must match the values of `kind` in the tool's input. The type is a plain record, so
  // the compiler does not notice a missing one.
  const kinds: Record<string, (wish: Wish, call: ToolCall) => Promise<ToolAnswer>> = {
    voice: async ({ query: words, ...wish }, { signal }) => findVoices(voices.pages, { ...wish, words }, signal),
    avatar: presenters,
    sound: soundsOf('sound_effects'),
    music: soundsOf('music'),
  };

  return {
    isOffered: isSignedIn,
    tools: [
      tool({
        name: 'media.find',
        teaches:
          'Find a voice that can speak for the film, an avatar (a presenter who speaks a script to the camera), a sound effect or a piece of music. Costs nothing. `query` searches names of voices and avatars, the person’s own first; for sound and music it says what it is like ("a heavy door falls shut", "calm piano"). Pick a voice by language and by how the film should feel, an avatar by its picture, and stay with them: two narrators in one film need a reason. Sounds and music come into the project: `loudestAt` is the second to lay on the cut or the hit. What has a `credit` is named in assets/sfx/CREDITS.md, which the person needs when they publish: tell them.',
        looksOnly: false,
        input: {
          kind: z.enum(['voice', 'avatar', 'sound', 'music']),
          query: z.string().trim().max(300).optional(),
          language: z.string().max(32).optional().describe('For voices: a code such as "en", or a name'),
          gender: z.enum(['female', 'male']).optional().describe('For voices and avatars'),
          limit: z
            .int()
            .min(1)
            .max(50)
            .optional()
            .describe('20 voices or avatars, and one sound, unless said; at most 5 sounds'),
          offset: z.int().min(0).default(0).describe('For avatars: how many to pass over'),
          stock_token: z
            .string()
            .max(500)
            .optional()
            .describe('For voices: stock_voices_next_token of an earlier answer'),
        },
        // The default reads `kind`, so `kind` must stand before `limit` in this pattern. It gives
        // 20 for voices and avatars and 1 for sounds and music.
        async use({ kind, limit = kind === 'voice' || kind === 'avatar' ? 20 : 1, ...wish }, call) {
          return kinds[kind]!({ ...wish, limit }, call);
        },
      }),
    ],
  };
}
