import type { AvatarLibrary } from '@vantora/making/avatars/avatarLibrary.ts';
import type { SoundQuery } from '@vantora/making/sounds/searchSounds.ts';
import { findVoices } from '@vantora/making/voices/findVoices.ts';
import type { VoicePages } from '@vantora/making/voices/voicePages.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { findInLibrary, type LibraryParts } from '../library/findInLibrary.ts';
import { makeStrip } from '../preview/filmStrip.ts';
import { type ToolAnswer, type ToolCall, type ToolFamily, tool } from '../tool.ts';

interface FindParts extends LibraryParts {
  voices: { pages: VoicePages };
  avatars: { library: AvatarLibrary };
  findSounds: (project: Folder, asked: SoundQuery, signal: AbortSignal) => Promise<object>;
  isSignedIn: () => Promise<boolean>;
}

interface Wish {
  query?: string | undefined;
  language?: string | undefined;
  gender?: 'female' | 'male' | undefined;
  limit: number;
  offset: number;
  stock_token?: string | undefined;
}

const mostSounds = 5;
/** By kind: how many unless said, and at most. */
const counts: Record<string, [usual: number, most: number]> = { voice: [20, 50], avatar: [20, 50], library: [3, 10] };
const ofLibrary =
  'From the library, what the person has used before comes into the project as it is found: `query` has words that name, kind and description of a file hold together; without one it is what they use most.';

/** What the person has used before and, with the maker's service, who could speak and what could be heard. Nothing of it costs. */
export function buildFindTools({ avatars, findSounds, isSignedIn, voices, ...own }: FindParts): ToolFamily[] {
  const soundsOf =
    (type: SoundQuery['type']) =>
    async ({ limit, query }: Wish, { project, signal }: ToolCall): Promise<ToolAnswer> => {
      if (!query) throw new Refusal('Give a query: what the sound is like.');
      return findSounds(project, { query, limit, type }, signal);
    };

  async function presenters({ gender, limit, offset, query: words }: Wish, { signal }: ToolCall): Promise<ToolAnswer> {
    const found = await avatars.library.find({ words, gender, limit, offset }, signal);
    if ('answer' in found) throw new Refusal(found.answer);
    const { page, ...more } = found;
    const pictures = await Promise.all(page.map(async (one) => avatars.library.pictureOf(one, signal)));
    const seen = pictures.flatMap((picture, at) => (picture ? [{ label: String(at + 1), picture }] : []));
    const rows = page.map(({ default_voice_id, gender: is, id, name }, at) => ({
      n: at + 1,
      avatar_group_id: id,
      ...{ name, gender: is ?? null, default_voice_id: default_voice_id ?? null },
    }));
    const text = { type: 'text' as const, text: JSON.stringify({ avatars: rows, ...more }) };
    return { parts: [...(seen.length ? [await makeStrip(seen, { width: 4, height: 3 })] : []), text] };
  }

  const kinds: Record<string, (wish: Wish, call: ToolCall) => Promise<ToolAnswer>> = {
    library: async (wish, call) => findInLibrary(own, wish, call),
    voice: async ({ query: words, ...wish }, { signal }) => findVoices(voices.pages, { ...wish, words }, signal),
    avatar: presenters,
    sound: soundsOf('sound_effects'),
    music: soundsOf('music'),
  };

  const find = (kind: z.ZodType<string>, limits: string, teaches: string, more: z.core.$ZodLooseShape = {}) =>
    tool({
      ...{ name: 'media.find', teaches, looksOnly: false },
      input: {
        kind,
        query: z.string().trim().max(300).optional(),
        limit: z.int().min(1).max(50).optional().describe(limits),
        ...more,
      },
      async use(asked, call) {
        const { kind: wanted, limit, ...wish } = asked as unknown as Partial<Wish> & { kind: string };
        const [usual, most] = counts[wanted] ?? [1, mostSounds];
        return kinds[wanted]!({ offset: 0, ...wish, limit: Math.min(limit ?? usual, most) }, call);
      },
    });

  return [
    {
      isOffered: async () => !(await isSignedIn()),
      tools: [find(z.enum(['library']), '3 unless said', `Find files of other films. ${ofLibrary}`)],
    },
    {
      isOffered: isSignedIn,
      tools: [
        find(
          z.enum(['library', 'voice', 'avatar', 'sound', 'music']),
          '20 voices or avatars, 3 files and one sound, unless said',
          `Find a file of other films, a voice that can speak for the film, an avatar (a presenter who speaks a script to the camera), a sound effect or a piece of music. Costs nothing. ${ofLibrary} For voices and avatars \`query\` searches names, the person’s own first; for sound and music it says what it is like ("a heavy door falls shut", "calm piano"). Pick a voice by language and by how the film should feel, an avatar by its picture, and stay with them: two narrators in one film need a reason. Sounds and music come into the project: \`loudestAt\` is the second to lay on the cut or the hit. What has a \`credit\` is named in assets/sfx/CREDITS.md, which the person needs when they publish: tell them.`,
          {
            language: z.string().max(32).optional().describe('For voices: a code such as "en", or a name'),
            gender: z.enum(['female', 'male']).optional().describe('For voices and avatars'),
            offset: z.int().min(0).default(0).describe('For avatars: how many to pass over'),
            stock_token: z
              .string()
              .max(500)
              .optional()
              .describe('For voices: stock_voices_next_token of an earlier answer'),
          },
        ),
      ],
    },
  ];
}
