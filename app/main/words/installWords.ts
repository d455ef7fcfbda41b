/*
 * Answers the pages' requests for edits by words, mostly by checking the folder and passing the
 * rest to `wordEditsOf`. Results go back as text, and saving them is left to the caller.
 */
import { writeSpeakerNames } from '@vantora/core/words/speakers.ts';
import type { wordsBridge } from '@vantora/studio-contracts/bridge/areas/words.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { wordEditsOf } from './wordEditService.ts';

/** New texts for edits by words. They come from the caller's text and the film's scenes, and nothing is written here. */
export function installWords(host: Host): void {
  const { open } = projectsOf(host);
  host.handlers.add({
    async 'words:prepare'(_event, folder, recordings) {
      // Answers as soon as the folder is checked; the sound levels are read in the background.
      wordEditsOf(host).prepare(await open.check(folder), recordings);
    },
    async 'words:edit'(_event, folder, html, edits) {
      const project = await open.check(folder);
      // Told before the edit is worked out, so listeners also hear of edits that fail afterwards.
      host.joints.tell('wordsEdited', project);
      return wordEditsOf(host).edit(project, { html }, edits, 'person');
    },
    async 'words:fix'(_event, folder, html, fix) {
      // The stretch must have a length: from 2 to 2 is refused, and so is a missing number,
      // because comparing with undefined gives false.
      if (!(fix.to > fix.from && fix.duration > 0 && fix.audio))
        throw new Error("words:fix needs the file's text, a stretch of one recording and the new audio.");
      return wordEditsOf(host).fix(await open.check(folder), html, fix);
    },
    'words:speakers'(_event, _project, html, names) {
      // Works on the given text alone. Null means there was no film in it, which the page receives
      // as an answer and not as an error.
      const written = writeSpeakerNames(html, names);
      return written === null ? { refused: 'This page holds no film.' } : { html: written };
    },
  } satisfies Omit<Handlers<typeof wordsBridge>, 'words:speak' | 'words:stopSpeaking'>);
}
