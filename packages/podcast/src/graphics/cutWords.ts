import type { EpisodeSeconds, EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { EpisodeWord } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Graphic } from '@vantora/studio-contracts/podcast/graphics.ts';
import { type GraphicRegister, graphicRegisters } from '@vantora/studio-contracts/podcast/graphicKinds.data.ts';

/** A word as the cut plays it, by a name that no other word of the cut has. */
export interface CutWord extends EpisodeSpan {
  id: string;
  text: string;
}

export interface Placed extends EpisodeSpan {
  graphic: Graphic;
  /** From its first word to its last one. */
  words: CutWord[];
}

/** Each file counts its words anew: where the cut plays several, a word is named with its file. */
export function cutWords(words: readonly EpisodeWord[]): CutWord[] {
  const several = new Set(words.map(({ src }) => src)).size > 1;
  return words.map(({ end, id, src, start, text }, place) => {
    const own = id ?? `w${place}`;
    return { id: several && src !== undefined ? `${own}@${src}` : own, text, start, end };
  });
}

export const registerOf = (name: string | null | undefined) =>
  graphicRegisters[name && Object.hasOwn(graphicRegisters, name) ? (name as GraphicRegister) : 'steady'];

/** Graphics whose words are cut out are dropped. A placed one ends with its last word, and is seen a little longer. */
export function placeGraphics(
  graphics: readonly Graphic[],
  words: readonly CutWord[],
): { placed: Placed[]; dropped: Graphic[] } {
  const places = new Map<string, number>();
  for (const [place, { id }] of words.entries()) {
    if (!places.has(id)) places.set(id, place);
    // The cut played one file when this was written, and plays several now; or the other way round.
    const bare = id.replace(/@.*$/s, '');
    if (!places.has(bare)) places.set(bare, place);
  }
  const placeOf = (id: string) => places.get(id) ?? places.get(id.replace(/@.*$/s, ''));
  const placed: Placed[] = [];
  const dropped: Graphic[] = [];
  for (const graphic of graphics) {
    const ends = [placeOf(graphic.from), placeOf(graphic.to)].filter((place) => place !== undefined);
    if (ends.length < 2) {
      dropped.push(graphic);
      continue;
    }
    const stretch = words.slice(Math.min(...ends), Math.max(...ends) + 1);
    placed.push({ graphic, start: stretch[0]!.start, end: stretch.at(-1)!.end, words: stretch });
  }
  return { placed, dropped };
}

/** From when to when a graphic is seen. */
export function windowOf(
  { end, start }: EpisodeSpan,
  { duration, register }: { duration: EpisodeSeconds; register: string | null | undefined },
): EpisodeSpan {
  const { exit, minHold } = registerOf(register);
  return { start, end: Math.min(duration, end + minHold + exit) };
}
