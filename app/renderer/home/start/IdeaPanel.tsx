/*
 * Joins the button for own files with the bar in which the film is described. Both work on the
 * start store: chosen files become tokens there, typing replaces `words`, and the bar is drawn
 * from the result. Going on calls `startFilm` with what the bar hands over.
 */
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { attachFiles } from '../../composer/draft/attachFiles.ts';
import { hasWords } from '../../composer/references/wordsAndTools.ts';
import { track } from '../../frame/reports.ts';
import { AssetsDrop } from './AssetsDrop.tsx';
import { followStartPrompt } from './startBarActions.ts';
import { StartBar } from './StartBar.tsx';
import { startFilm } from './startFilm.ts';
import { addTokens, useStart } from './startStore.ts';

/**
 * The tokens go straight to the store through `addTokens`, without passing the drawn prompt.
 */
function chooseAssets() {
  track('footage:click');
  void chooseFiles().then((files) => addTokens(attachFiles(null, files)));
}

/**
 * An old error is cleared with each change of the words, so it does not outlast the text it was
 * about.
 */
export function IdeaPanel() {
  const { error, starting, words } = useStart();
  return (
    <>
      <AssetsDrop title="Add your own assets," line="footage, or brand" onChoose={chooseAssets} />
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
    </>
  );
}
