/*
 * Walks a dropped folder depth first and gathers its media files, counting what it leaves out. The
 * list and counters are shared by all levels of the recursion, so both limits hold for the whole
 * drop, not for each folder.
 */
import { MOST_FOLDER_ENTRIES, MOST_FOLDER_FILES, type LeftOut } from '@vantora/studio-contracts/media/leftOutNote.ts';
import { hiddenFromMedia, isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';

/** The pictures, videos and sounds of a folder that was dropped. */
export async function mediaBelow(top: FileSystemDirectoryEntry): Promise<LeftOut & { files: File[] }> {
  const files: File[] = [];
  const skipped = { links: 0, notMedia: 0, overCap: 0 };
  let seen = 0;
  async function walk(folder: FileSystemDirectoryEntry): Promise<void> {
    for (const entry of await entriesOf(folder)) {
      seen += 1;
      // Hidden entries and folders count too. Past the limit this level returns, and each level
      // above stops at its next entry. Exactly the limit is not yet truncated.
      if (seen > MOST_FOLDER_ENTRIES) return;
      if (hiddenFromMedia(entry.name)) continue;
      if (entry.isDirectory) await walk(entry as FileSystemDirectoryEntry);
      else if (!isMedia(entry.name)) skipped.notMedia += 1;
      else if (files.length >= MOST_FOLDER_FILES) skipped.overCap += 1;
      else files.push(await new Promise((settle, fail) => (entry as FileSystemFileEntry).file(settle, fail)));
    }
  }
  await walk(top);
  return { files, skipped, truncated: seen > MOST_FOLDER_ENTRIES };
}

/** They come in batches, of which the last is empty. */
export async function entriesOf(folder: FileSystemDirectoryEntry): Promise<FileSystemEntry[]> {
  const reader = folder.createReader();
  const all: FileSystemEntry[] = [];
  for (;;) {
    // The same reader must be asked again for each batch. A read error rejects and ends the whole
    // walk.
    const batch = await new Promise<FileSystemEntry[]>((settle, fail) => reader.readEntries(settle, fail));
    if (batch.length === 0) return all;
    all.push(...batch);
  }
}
