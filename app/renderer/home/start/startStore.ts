import { create } from 'zustand';
import { attachFiles } from '../../composer/draft/attachFiles.ts';
import { updateCopies } from '../../composer/draft/fileCopies.ts';
import { withTokens } from '../../composer/references/promptReference.ts';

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

/** For files that were not dropped among the words: they stand behind them. */
export function addFiles(files: readonly File[]): void {
  useStart.setState(({ words }) => ({ words: withTokens(words, attachFiles(null, files)) }));
}
