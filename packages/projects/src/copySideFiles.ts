import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { transcriptFiles } from '@vantora/words/transcriptStore.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { handOverFile } from './links/handedBoard.ts';

/** What the app keeps beside a film and every copy keeps too: the chats stay with the original, whose agents they are. */
const kept = ['.vantora/comments/events.jsonl', '.vantora/references.json', handOverFile];
const keptFolders = ['.vantora/comments/pictures'];
/** What is chosen for a film in the app, and how the app has made parts of it. What an archive says of that does not count. */
const chosen = ['brand-kit', 'fix-voices', 'render-outputs', 'skills', 'workspace'].map(
  (name) => `.vantora/${name}.json`,
);
const chosenFolders = ['.vantora/recipes', '.vantora/recipes/parts'];

async function filesIn(project: Folder, folder: ProjectPath): Promise<ProjectPath[]> {
  const entries = await unlessMissing(readdir(join(project, folder), { withFileTypes: true }), []);
  return entries.filter((entry) => entry.isFile()).map(({ name }) => `${folder}/${name}`);
}

/** One that is missing, or that a link leads away from the project, is left out. */
export async function copySideFiles(source: Folder, copy: Folder, { withChoices = false } = {}): Promise<void> {
  const folders = [...keptFolders, ...(withChoices ? chosenFolders : [])].map((folder) => filesIn(source, folder));
  const inFolders = (await Promise.all(folders)).flat();
  for (const file of [...kept, ...(withChoices ? chosen : []), ...inFolders, ...(await transcriptFiles(source))]) {
    const bytes = await readInside(source, file).catch((failure: unknown) => {
      if (codeOf(failure) !== 'ENOENT') noteError(failure, 'copySideFiles');
      return undefined;
    });
    if (bytes) await writeInside(copy, file, bytes);
  }
}
