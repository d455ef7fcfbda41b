import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { transcriptFiles } from '@vantora/words/transcriptStore.ts';
import { handOverFile } from './links/handedBoard.ts';

/** What the app keeps beside a film and a duplicate keeps too: the chats stay with the original, whose agents they are. */
const kept = ['.vantora/comments/events.jsonl', '.vantora/references.json', handOverFile];

/** One that is missing, or that a link leads away from the project, is left out. */
export async function copySideFiles(source: Folder, copy: Folder): Promise<void> {
  for (const file of [...kept, ...(await transcriptFiles(source))]) {
    const bytes = await readInside(source, file).catch((failure: unknown) => {
      if (codeOf(failure) !== 'ENOENT') noteError(failure, 'copySideFiles');
      return undefined;
    });
    if (bytes) await writeInside(copy, file, bytes);
  }
}
