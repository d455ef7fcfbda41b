import { readFile } from 'node:fs/promises';
import { editWords, fixWords } from '@vantora/core/words/editWords.ts';
import { sceneFiles } from '@vantora/core/words/sceneFiles.ts';
import { writeSpeakerNames } from '@vantora/core/words/speakers.ts';
import type { wordsBridge } from '@vantora/studio-contracts/bridge/areas/words.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import type { Host } from '../host.ts';

/** New texts for edits by words. They come from the caller's text and the film's scenes, and nothing is written here. */
export function installWords({ handlers }: Host): void {
  handlers.add({
    async 'words:edit'(_event, project, html, edits) {
      return editWords(await filmTexts(project, html), edits, { by: 'person' });
    },
    async 'words:fix'(_event, project, html, fix) {
      if (!(fix.to > fix.from && fix.duration > 0 && fix.audio))
        throw new Error("words:fix needs the file's text, a stretch of one recording and the new audio.");
      return fixWords(await filmTexts(project, html), fix);
    },
    'words:speak': () => ({ refused: 'New words need a voice to speak them, and none is set up on this computer.' }),
    'words:speakers'(_event, _project, html, names) {
      const written = writeSpeakerNames(html, names);
      return written === null ? { refused: 'This page holds no film.' } : { html: written };
    },
  } satisfies Handlers<typeof wordsBridge>);
}

async function filmTexts(project: Folder, html: string) {
  const read = async (path: string) => readFile(await insideProject(project, path), 'utf8');
  return { html, files: await sceneFiles(html, read) };
}
