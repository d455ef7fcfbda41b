import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { useMemo } from 'react';
import { useStore } from 'zustand';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import type { WordTarget } from '../stageWords.ts';

export interface Suggestion {
  id: string;
  why: string;
  target: WordTarget;
  /** Places of its first and its last word. */
  first: number;
  last: number;
}

/** What an agent has suggested and the film still plays. */
export function useSuggestions(words: readonly ScriptWord[]): Suggestion[] {
  const rows = useStore(draftOf(useFilm().path), (draft) => draft.rows);
  return useMemo(() => rows.flatMap((row) => placed(row, words) ?? []), [rows, words]);
}

function placed({ id, suggested, target }: EditRow, words: readonly ScriptWord[]): Suggestion | null {
  if (!suggested || target?.kind !== 'words') return null;
  const { src, from, to, start, end } = target;
  const isIn = (word: ScriptWord) =>
    !word.cut && word.src === src && word.source.start >= from - 0.001 && word.source.end <= to + 0.001;
  const places = words.flatMap((word, at) => (isIn(word) ? at : []));
  // The film may say them several times: meant are those that stand nearest to where they stood.
  const middle = (start + end) / 2;
  const distance = (at: number) => Math.abs((words[at]!.start + words[at]!.end) / 2 - middle);
  const runs = places.filter((at) => !places.includes(at - 1));
  const first = runs.toSorted((one, other) => distance(one) - distance(other))[0];
  if (first === undefined) return null;
  let last = first;
  while (places.includes(last + 1)) last += 1;
  return { id, why: suggested.why, target, first, last };
}
