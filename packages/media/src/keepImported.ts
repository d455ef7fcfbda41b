/*
 * Puts the small media files of a finished import into the library, in the background and one
 * import after another.
 */
import type { ImportAnswer } from '@vantora/studio-contracts/media/importRecords.ts';
import { isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { MediaLibrary } from './mediaLibrary.ts';

/** What came into one project is at hand for the next one. Nobody waits for it. */
export function createImportKeeper(library: MediaLibrary) {
  // The end of a chain that each new answer is hung on, so two imports never write to the library
  // at once through this keeper.
  let last = Promise.resolve();

  async function keep(project: Folder, { files }: ImportAnswer) {
    for (const { relPath, durationSeconds } of files) {
      const file = join(project, relPath);
      if (!isMedia(relPath) || !library.takes((await stat(file)).size)) continue;
      const facts = { name: basename(relPath), ...(durationSeconds !== null && { duration: durationSeconds }) };
      await library.keep(file, { sha: await hashFile(file), ...facts });
    }
  }
  return (project: Folder, answer: ImportAnswer): void => {
    // Caught on each link, since a rejected one would make all later imports be skipped.
    last = last.then(() => keep(project, answer)).catch((failure: unknown) => noteError(failure, 'keepImported'));
  };
}
