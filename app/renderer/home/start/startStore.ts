import { create } from 'zustand';
import { updateCopies } from '../../composer/draft/fileCopies.ts';
import { keptText } from '../../composer/draft/keptText.ts';
import { withTokens } from '../../composer/references/promptReference.ts';

interface StartState {
  /** Id of one of the landing's ways to begin. */
  way: string;
  /** As typed; files that the film may use are tokens in it. */
  words: string;
  starting: boolean;
  error: string | null;
  /** Files are being dragged over Home. */
  dragging: boolean;
  /** The way that begins with a reference has something of its own to show beside the sheet. */
  hasReferenceSide: boolean;
}

const draft = keptText('vna-home-draft', null);

/** What the person has begun to write on Home; it outlives a reload and a closed window, its files do not. */
export const useStart = create<StartState>(() => ({
  way: 'riff',
  words: updateCopies(draft.read() ?? ''),
  starting: false,
  error: null,
  dragging: false,
  hasReferenceSide: false,
}));

useStart.subscribe(({ words }, before) => {
  if (words !== before.words) draft.write(words);
});
draft.onLater((words) => useStart.setState({ words: updateCopies(words ?? '') }));

/** For what was not put among the words: it stands behind them. */
export function addTokens(tokens: readonly string[]): void {
  useStart.setState(({ words }) => ({ words: withTokens(words, tokens) }));
}
