/** What takes a while in a long film: to read it whole, and to write it anew. */
import { captionedIn } from '@vantora/core/captions/layCaptions.ts';
import { playedIn } from '@vantora/core/words/cutWords.ts';
import { editWords, fixWords, type HeardEdit } from '@vantora/core/words/editWords.ts';
import { openFilm, type FilmTexts, type OpenFilm } from '@vantora/core/words/openFilm.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { isFiller } from '@vantora/studio-contracts/words/fillers.ts';
import type {
  WordEdit,
  WordEditAnswer,
  WordEditsAnswer,
  WordStretch,
} from '@vantora/studio-contracts/words/wordStretch.ts';
import { captionBySeat } from '../captions/captionsBySeat.ts';
import { refitAll } from '../captions/refitAll.ts';
import type { LevelBins } from '../sound/levelBins.ts';
import { sumUpEdits, widenToCuts } from './agentCuts.ts';
import { checkProposals } from './checkProposals.ts';
import type { SaidWord } from './matchStretch.ts';
import { refineCut, searchLimits, usualReach } from './refineCut.ts';

type WordsByRecording = ReadonlyMap<ProjectPath, readonly SaidWord[]>;

interface EditWork {
  texts: FilmTexts;
  edits: readonly WordEdit[];
  by: 'agent' | 'person';
  words: WordsByRecording;
  /** Missing for what cannot be heard: it is cut at the times of its words. */
  levels: ReadonlyMap<ProjectPath, LevelBins>;
}

export interface WordFix extends Omit<WordStretch, 'text' | 'purpose'> {
  audio: ProjectPath;
  duration: Seconds;
}

/** By name, so that a thread can be asked for it: what goes in and comes out is plain data. */
export const wordWork = {
  edit({ texts, edits, by, words, levels }: EditWork): WordEditsAnswer {
    const film = levels.size > 0 ? openFilm(texts) : undefined;
    const told = new Set<string>();
    const heard = edits.map((edit): HeardEdit => {
      const sound = edit.kind === 'cut' && levels.get(edit.src);
      if (!sound || !film) return edit;
      const { isClean, ...refined } = refine(film, edit, sound, words.get(edit.src) ?? []);
      if (!isClean && sound.reliable && reachOf(edit) > usualReach) told.add(notClean(edit));
      return { ...edit, ...refined };
    });
    const answer = editWords(texts, heard, { by, wordsOf: (src) => words.get(src) ?? [] });
    return { ...answer, told: [...answer.told, ...(answer.made.length > 0 ? told : [])] };
  },
  fix: ({ texts, fix }: { texts: FilmTexts; fix: WordFix }): WordEditAnswer => fixWords(texts, fix),
  widen: widenToCuts,
  sumUp: sumUpEdits,
  captioned: captionedIn,
  refit: refitAll,
  caption: captionBySeat,
  check: checkProposals,
};

export type WordWork = typeof wordWork;
export type AskWordWork = <Name extends keyof WordWork>(
  name: Name,
  request: Parameters<WordWork[Name]>[0],
) => Promise<ReturnType<WordWork[Name]>>;

/** A filler runs into the words beside it, and what keeps its sound has none laid over it: both look for silence further off. */
const reachOf = ({ text, keepSound }: WordEdit): Seconds => (keepSound || isFiller(text) ? Infinity : usualReach);

function refine(film: OpenFilm, edit: WordEdit, levels: LevelBins, words: readonly SaidWord[]) {
  const clips = film.scenes.flatMap((scene) => playedIn(scene, edit));
  const hasTone = edit.purpose === 'pause' && !edit.keepSound;
  return refineCut(levels, { ...edit, reach: reachOf(edit), hasTone }, searchLimits(edit, words, clips));
}

const notClean = ({ text }: WordEdit) =>
  `“${text}” runs into the words beside it, so a little of it may still be heard.`;
