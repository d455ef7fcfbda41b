/*
 * Searches the media library by words and copies the matches into the project of the tool call,
 * one at a time through `bringIn`. The answer holds the project paths of what was saved; an empty
 * one carries a sentence to say so.
 */
import type { ImportRequest } from '@vantora/media/importAssets.ts';
import type { MediaLibrary } from '@vantora/media/mediaLibrary.ts';
import type { ImportAnswer } from '@vantora/studio-contracts/media/importRecords.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ToolCall } from '../tool.ts';

interface LibraryParts {
  library: Pick<MediaLibrary, 'pathOf' | 'read'>;
  bringIn: (request: ImportRequest) => Promise<ImportAnswer>;
}

/** What the person has used in other films, copied into this one as it is found. */
export async function findInLibrary(
  { bringIn, library }: LibraryParts,
  { limit, query = '' }: { limit: number; query?: string | undefined },
  { project, signal }: ToolCall,
) {
  // `filter(Boolean)` drops the empty strings that `split` leaves, so a blank query has no words
  // and `every` lets each item pass.
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  const items = (await library.read()).ranked.filter(({ description = '', kind, name }) => {
    const text = `${name} ${kind} ${description}`.toLowerCase();
    return words.every((word) => text.includes(word));
  });
  const found = [];
  // `limit` counts matches that are tried: with a limit of 3 and one that can't be brought in, two
  // are returned, not a fourth match.
  for (const { description, kind, sha } of items.slice(0, limit)) {
    if (signal.aborted) throw new Refusal('The turn was stopped, so no more library files were saved.');
    const file = await library.pathOf(sha);
    const { files } = file ? await bringIn({ project, signal, files: [{ file: file.path, name: file.name }] }) : {};
    if (files?.[0]) found.push({ path: files[0].relPath, kind, ...(description && { description }) });
  }
  if (found.length) return { found };
  return {
    found,
    answer: query ? `Nothing in the media library matches ${JSON.stringify(query)}.` : 'The media library is empty.',
  };
}
