/*
 * Describes one tool to the agent, a search of what the person has used in other films, and leaves
 * the search and the copying to `findInLibrary`.
 */
import { z } from 'zod';
import { findInLibrary } from '../library/findInLibrary.ts';
import { type ToolFamily, tool } from '../tool.ts';

/** What the person has used in other films. */
export const buildLibraryTools = (parts: Parameters<typeof findInLibrary>[0]): ToolFamily => ({
  tools: [
    tool({
      name: 'media.findInLibrary',
      teaches:
        'Finds pictures, sounds, music and short clips that the person has used in other films, and copies them into this one: a logo, a jingle, a texture they like. Look here before you make or ask for one.',
      looksOnly: false,
      input: {
        query: z
          .string()
          .trim()
          .max(300)
          .optional()
          .describe('Words that name, kind and description of a file hold together; without them what is used most'),
        limit: z.int().min(1).max(10).default(3),
      },
      // `wish` has been through the schema: the query is trimmed and may be missing or empty, and
      // `limit` is 3 unless the agent chose 1 to 10.
      use: (wish, call) => findInLibrary(parts, wish, call),
    }),
  ],
});
