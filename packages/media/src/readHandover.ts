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

export interface Handover {
  files: HandedFile[];
  /** Not every folder was looked through. */
  truncated: boolean;
  skipped: { links: number; notMedia: number; overCap: number };
}

const mostFiles = 500;
const mostEntries = 20_000;

/** What the person has named: files as they are, and of folders the media below them. */
export async function readHandover(paths: readonly string[]): Promise<Handover> {
  const found: Handover = { files: [], truncated: false, skipped: { links: 0, notMedia: 0, overCap: 0 } };
  let entries = 0;

  async function walk(folder: string, name: string): Promise<void> {
    const inside = await readdir(folder, { withFileTypes: true }).catch(() => []);
    for (const entry of inside.toSorted((a, b) => (a.name < b.name ? -1 : 1))) {
      if (++entries > mostEntries) {
        found.truncated = true;
        return;
      }
      if (hiddenFromMedia(entry.name)) continue;
      const file = { file: join(folder, entry.name), name: `${name}/${entry.name}` };
      if (entry.isDirectory()) await walk(file.file, file.name);
      else if (entry.isSymbolicLink()) found.skipped.links++;
      else if (!entry.isFile() || !isMedia(entry.name)) found.skipped.notMedia++;
      else if (found.files.length >= mostFiles) found.skipped.overCap++;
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

/** What an import leaves out of the folders, in a sentence; nothing when it takes all. */
export function leftOutNote({ truncated, skipped: { links, notMedia, overCap } }: Handover): string | undefined {
  if (truncated) return 'That folder is too big to scan fully, so some media may be missing.';
  const count = (number: number, one: string) => (number ? [`${number} ${one}${number === 1 ? '' : 's'}`] : []);
  const parts = [...count(links, 'link'), ...count(notMedia, 'non-media file'), ...(overCap ? [`${overCap} over the file limit`] : [])]; // prettier-ignore
  return parts.length ? `Skipped ${parts.join(', ')}.` : undefined;
}

/** For a page that wants to tell what an import would leave out. */
export async function inspectHandover(paths: readonly string[]) {
  const { files, truncated, skipped } = await readHandover(paths);
  const media = files.filter(({ name }) => isMedia(name)).length;
  return { mediaCount: media, truncated, skipped: { ...skipped, notMedia: skipped.notMedia + files.length - media } };
}
