/*
 * Offers own files, with an example beside the words, above the bar in which the film is
 * described. Words, error and progress live in the start store, while files and outside picks go
 * through `startBarActions`. For these the bar must report its prompt by `followStartPrompt`.
 */
import { hasWords } from '../../composer/references/wordsAndTools.ts';
import { track } from '../../frame/reports.ts';
import { AssetsDrop } from './AssetsDrop.tsx';
import { FootageExample } from './FootageExample.tsx';
import { followStartPrompt, startBarActions } from './startBarActions.ts';
import { StartBar } from './StartBar.tsx';
import { startFilm } from './startFilm.ts';
import { useStart } from './startStore.ts';

function chooseAssets() {
  track('footage:click');
  // Goes by way of the drawn prompt, so files can be inserted in its box; without a box they are
  // added to the store's words instead.
  startBarActions.pickIntoPrompt();
}

/** Begins with a sentence, and with whatever inspires. */
export function RiffPanel() {
  const { error, starting, words } = useStart();
  return (
    <div data-riff-panel className="contents">
      <AssetsDrop title="Add your own assets," line="footage, or brand" onChoose={chooseAssets}>
        <FootageExample />
      </AssetsDrop>
      <StartBar
        autoFocus
        label="What is the film about?"
        placeholder="Say what the film is about, how long it is, and what it should feel like."
        typesPlaceholder
        words={words}
        starting={starting}
        error={error}
        waiting={hasWords(words) ? null : 'Say what the film is about first'}
        onChange={(next) => useStart.setState({ words: next, error: null })}
        onGo={(how) => void startFilm(how)}
        follow={followStartPrompt}
      />
    </div>
  );
}
