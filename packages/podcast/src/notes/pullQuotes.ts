/*
 * Turns requested pull quotes into stored ones that carry the words as the transcript has them.
 * Each request goes through findQuote, and the places it returns supply both the text and the
 * anchors, with which the quote can be found again after the cut has changed. One bad request
 * throws, so the caller gets the full list or nothing.
 */
import type { EpisodeWord } from '@vantora/studio-contracts/podcast/episode.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { findQuote } from './findQuote.ts';

/** A word by its place in the transcript of its file: a later cut may play it at another time. */
export interface Anchor {
  src: ProjectPath;
  index: number;
  id: string;
  lead: 0;
}

export interface StoredQuote {
  text: string;
  speaker: string;
  time: Seconds;
  at?: Anchor | undefined;
  ids?: { src: ProjectPath; id: string }[] | undefined;
}

export const quoteLimits = { most: 5, length: 240 } as const;

export const anchorOf = ({ id, index, src }: EpisodeWord): Anchor | undefined =>
  src === undefined || index === undefined || id === undefined ? undefined : { src, index, id, lead: 0 };

/** Quotes are kept as they are said, not as they were written down. */
export function checkPullQuotes(
  input: unknown,
  words: readonly EpisodeWord[],
  names: readonly string[],
): StoredQuote[] {
  if (input === undefined) return [];
  const { length: longest, most } = quoteLimits;
  if (!Array.isArray(input) || input.length > most) throw new Refusal(`Give at most ${most} pull quotes.`);
  return (input as { text?: unknown; speaker?: string; occurrence?: number }[]).map((asked, place) => {
    const number = place + 1;
    const text = String(asked.text ?? '').trim();
    if (!text) throw new Refusal(`Pull quote ${number} is empty.`);
    if (text.length > longest)
      throw new Refusal(`Pull quote ${number} is ${text.length} characters; at most ${longest}.`);
    const { occurrence, speaker } = asked;
    // The whole text serves as both start and end, so both searches settle on the same place and
    // the passage is exactly the words asked for.
    const found = findQuote(words, { startQuote: text, endQuote: text, speaker, occurrence }, names);
    // The length is checked again because the spoken form can be longer than the request, for
    // example through punctuation that the request left out.
    if (found.text.length > longest)
      throw new Refusal(
        `Pull quote ${number} runs to ${found.text.length} characters as the episode says it; at most ${longest}.`,
      );
    const said = found.indexes.map((index) => words[index]!);
    const at = anchorOf(said[0]!);
    // If even one word lacks an id or source, this list is shorter than the passage, and the quote
    // is stored without any anchors.
    const ids = said.flatMap(({ id, src }) => (id === undefined || src === undefined ? [] : [{ src, id }]));
    return {
      ...{ text: found.text, speaker: found.speaker, time: Math.round(found.start) },
      ...(at && ids.length === said.length && { at, ids }),
    };
  });
}
