import { editInTurn, type WordEditor } from '@vantora/core/words/editInTurn.ts';
import { editWords, fixWords } from '@vantora/core/words/editWords.ts';
import { writeSpeakerNames } from '@vantora/core/words/speakers.ts';
import type { wordsBridge } from '@vantora/studio-contracts/bridge/areas/words.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { WordEditAnswer } from '@vantora/studio-contracts/words/wordStretch.ts';
import type { Host } from '../host.ts';

/** New texts for edits by words. They come from the caller's text alone, and nothing is written here. */
export function installWords({ handlers }: Host): void {
  handlers.add({
    'words:edit': (_event, _project, html, edits) => editInTurn(editPage, html, edits),
    'words:fix'(_event, _project, html, fix) {
      if (!(fix.to > fix.from && fix.duration > 0 && fix.audio))
        throw new Error("words:fix needs the file's text, a stretch of one recording and the new audio.");
      return answer(() => fixWords(html, fix));
    },
    'words:speak': () => ({ refused: 'New words need a voice to speak them, and none is set up on this computer.' }),
    'words:speakers'(_event, _project, html, names) {
      const written = writeSpeakerNames(html, names);
      return written === null ? { refused: 'This page holds no film.' } : { html: written };
    },
  } satisfies Handlers<typeof wordsBridge>);
}

const editPage: WordEditor = (html, edit) => answer(() => editWords(html, edit));

function answer(rewrite: () => string): WordEditAnswer {
  try {
    return { html: rewrite() };
  } catch (failure) {
    if (failure instanceof Refusal) return { refused: failure.message };
    throw failure;
  }
}
