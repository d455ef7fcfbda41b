/*
 * Offers one tool that finds a sound effect or a piece of music by description, by turning the
 * agent's words into a library query for `findSounds`.
 */
import type { SoundQuery } from '@vantora/making/sounds/searchSounds.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import { type ToolFamily, tool } from '../tool.ts';

interface SoundParts {
  findSounds: (project: Folder, asked: SoundQuery, signal: AbortSignal) => Promise<object>;
  /** Somebody is signed in. */
  canMake: () => Promise<boolean>;
}

export function buildSoundTools({ canMake, findSounds }: SoundParts): ToolFamily {
  // `canMake` itself is the check, so it is asked again whenever the offer is decided, and a
  // sign-in counts without rebuilding the tools.
  return {
    isOffered: canMake,
    tools: [
      tool({
        name: 'media.find',
        teaches:
          'Find a sound effect or a piece of music by what it is like ("a heavy door falls shut", "calm piano"), into the project. Costs nothing. `loudestAt` is the second to lay on the cut or the hit. What has a `credit` is named in assets/sfx/CREDITS.md, which the person needs when they publish: tell them.',
        looksOnly: false,
        input: {
          kind: z.enum(['sound', 'music']),
          query: z.string().trim().min(1, 'Give a query: what the sound is like.').max(300),
          count: z.int().min(1).max(5).default(1),
        },
        // The search has its own words for kind and number: `{ kind: 'sound', query: 'door' }`
        // becomes `{ query: 'door', limit: 1, type: 'sound_effects' }`, the 1 being the default
        // count. The signal goes along so that a stopped call can stop the search.
        use: async ({ count, kind, query }, { project, signal }) =>
          findSounds(project, { query, limit: count, type: kind === 'music' ? 'music' : 'sound_effects' }, signal),
      }),
    ],
  };
}
