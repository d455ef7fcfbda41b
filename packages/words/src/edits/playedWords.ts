/*
 * Narrows a recording's words to those that the film's clips still play, by gathering the matching
 * clips from the scenes and testing each word against them.
 */
import { playedIn } from '@vantora/core/words/cutWords.ts';
import { openFilm, type FilmTexts } from '@vantora/core/words/openFilm.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { SNAP_S } from '@vantora/studio-contracts/words/wordTime.ts';
import type { SaidWord } from './matchStretch.ts';

/** The words of a recording, or of one use of it, that the film still plays. */
export function playedWords(
  texts: FilmTexts,
  { src, take }: { src: ProjectPath; take?: string },
  words: readonly SaidWord[],
): SaidWord[] {
  const asked = { src, from: 0, to: Infinity, ...(take !== undefined && { take }) };
  const clips = openFilm(texts).scenes.flatMap((scene) => playedIn(scene, asked));
  const isPlayed = ({ start, end }: SaidWord) => {
    // A word that only grazes a clip's edge does not count. Half the word's length caps the
    // margin, or a word shorter than SNAP_S would be lost right at a clip's start.
    const margin = Math.min(SNAP_S, (end - start) / 2);
    return clips.some(({ from, playsTo }) => end > from + margin && start < playsTo - margin);
  };
  return words.filter(isPlayed);
}
