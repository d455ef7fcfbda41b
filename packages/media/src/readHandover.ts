import { MOST_FOLDER_ENTRIES, MOST_FOLDER_FILES, type LeftOut } from '@vantora/studio-contracts/media/leftOutNote.ts';
import { hiddenFromMedia, isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { unreadable } from '@vantora/system/files/unreadable.ts';
import { readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';

export interface HandedFile {
  file: string;
  /** Where it goes below the import's folder, with "/". */
  name: string;
  /** It was written for this import alone, on the project's own disk. */
  movable?: true;
}

export interface Handover extends LeftOut {
  files: HandedFile[];
}

/** What the person has named: files as they are, and of folders the media below them. */
export async function readHandover(paths: readonly string[]): Promise<Handover> {
  const found: Handover = { files: [], truncated: false, skipped: { links: 0, notMedia: 0, overCap: 0 } };
  let entries = 0;

  async function walk(folder: string, name: string): Promise<void> {
    const inside = await readdir(folder, { withFileTypes: true }).catch(() => []);
    for (const entry of inside.toSorted((a, b) => (a.name < b.name ? -1 : 1))) {
      if (++entries > MOST_FOLDER_ENTRIES) {
        found.truncated = true;
        return;
      }
      if (hiddenFromMedia(entry.name)) continue;
      const file = { file: join(folder, entry.name), name: `${name}/${entry.name}` };
      if (entry.isDirectory()) await walk(file.file, file.name);
      else if (entry.isSymbolicLink()) found.skipped.links++;
      else if (!entry.isFile() || !isMedia(entry.name)) found.skipped.notMedia++;
      else if (found.files.length >= MOST_FOLDER_FILES) found.skipped.overCap++;
      else found.files.push(file);
    }
  }

  for (const path of paths) {
    // The person may mean a link, but what it leads to has to be there.
    const facts = await stat(path).catch((failure: unknown) => {
      throw unreadable(path, failure);
    });
    if (facts.isDirectory()) await walk(path, basename(path));
    else if (facts.isFile()) found.files.push({ file: path, name: basename(path) });
    else found.skipped.notMedia++;
  }
  return found;
}

/** For a page that wants to tell what an import would leave out. */
export async function inspectHandover(paths: readonly string[]) {
  const { files, truncated, skipped } = await readHandover(paths);
  const media = files.filter(({ name }) => isMedia(name)).length;
  return { mediaCount: media, truncated, skipped: { ...skipped, notMedia: skipped.notMedia + files.length - media } };
}
