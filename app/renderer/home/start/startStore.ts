import { create } from 'zustand';
import { copyToken, updateCopies } from '../../composer/draft/fileCopies.ts';

interface StartState {
  /** Id of one of `startWays`. */
  way: string;
  /** With the tokens of the files that the film may use. */
  words: string;
  starting: boolean;
  error: string | null;
}

const draftPlace = 'vna-home-draft';

/** What the person has begun to write on Home; it outlives a reload and a closed window, its files do not. */
export const useStart = create<StartState>(() => ({
  way: 'idea',
  words: updateCopies(localStorage.getItem(draftPlace) ?? ''),
  starting: false,
  error: null,
}));

useStart.subscribe(({ words }, before) => {
  if (words !== before.words) localStorage.setItem(draftPlace, words);
});

/** Tokens for files that come along once there is a project. */
export const holdFiles = (files: readonly File[]): string[] => files.map((file) => copyToken(file));

/** For files that were not dropped among the words: they stand behind them. */
export function addFiles(files: readonly File[]): void {
  useStart.setState(({ words }) => ({ words: [words.trimEnd(), ...holdFiles(files)].filter(Boolean).join(' ') }));
}
