/*
 * Replaces the quoted phrase of each entry by the ids of the first and last cut word it covers.
 * Entries that are no records or quote nothing pass through unchanged. A phrase that is not found
 * leaves the entry without a tie and adds a problem; one found several times without a numeric
 * `at` adds a problem too, but is still tied to its first place.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { isRecord } from './checkEntry.ts';
import type { CutWord } from './cutWords.ts';
import { tokensOf } from './saidWords.ts';

/**
 * Agents know a cut by what is said in it: `said`, and `at` where it is said more than once, become the first and the last
 * word that a graphic belongs to.
 */
export function tieToWords(
  entries: readonly unknown[],
  words: readonly CutWord[],
): { entries: unknown[]; problems: string[] } {
  const problems: string[] = [];
  // One word can give several tokens, as "$3.5M" gives "3.5" and "million", so each token
  // remembers the index of its word.
  const tokens = words.flatMap(({ text }, word) => tokensOf(text).map((token) => ({ token, word })));
  const tied = entries.map((entry) => {
    if (!isRecord(entry) || typeof entry.said !== 'string' || !entry.said.trim()) return entry;
    const { at, said, ...rest } = entry;
    const wanted = tokensOf(said);
    // Without the length check an empty phrase would match at every place, since `every` is true
    // for an empty list.
    const places = tokens.flatMap((_, place) =>
      wanted.length && wanted.every((token, step) => tokens[place + step]?.token === token) ? [place] : [],
    );
    const distance = (place: number) => Math.abs(words[tokens[place]!.word]!.start - (at as Seconds));
    const nearest = typeof at === 'number' ? places.toSorted((a, b) => distance(a) - distance(b)) : places;
    const [found] = nearest;
    const name = String(rest.id ?? 'a graphic');
    if (found === undefined)
      problems.push(`${name}: nobody says "${said}" in the cut; copy words from podcast.readEpisodeTranscript`);
    else if (places.length > 1 && typeof at !== 'number')
      problems.push(
        `${name}: "${said}" is said at ${places
          .slice(0, 4)
          .map((place) => Math.round(words[tokens[place]!.word]!.start))
          .join(', ')} s; say which with at`,
      );
    if (found === undefined) return rest;
    const [from, to] = [found, found + wanted.length - 1].map((place) => words[tokens[place]!.word]!.id);
    return { ...rest, from, to };
  });
  return { entries: tied, problems };
}
