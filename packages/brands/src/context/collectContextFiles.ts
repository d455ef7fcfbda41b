/*
 * Walks through the chosen files and folders and sorts what a kit can take into texts, images and
 * videos by the ending of the name. Folders are read in sorted order, one entry after the other,
 * so the same choice gives the same result. Files of other kinds are passed over quietly, and only
 * a choice with nothing usable in it is refused.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { type KitFileKind, endingOf, uploadKinds } from '../files/uploadKinds.data.ts';

const mostFiles = 200;
/** The service's own limit for a note. */
const longestName = 200;

export interface CollectedFile {
  file: string;
  /** From what the person chose on: "brief/tone.md". */
  name: string;
  bytes: number;
}

export interface CollectedFiles {
  context: CollectedFile[];
  images: CollectedFile[];
  videos: CollectedFile[];
}

const refuse = (reason: string, sentence: string) => markFailure(new Refusal(sentence), { reason });

/** Everything in the files and folders that a kit can take, by what it will be there. */
export async function collectContextFiles(paths: readonly string[]): Promise<CollectedFiles> {
  const found: CollectedFiles = { context: [], images: [], videos: [] };
  const places: [KitFileKind, CollectedFile[]][] = [
    ['context', found.context],
    ['image', found.images],
    ['video', found.videos],
  ];
  let count = 0;

  async function visit(file: string, name: string): Promise<void> {
    // This follows links, so a link that the person chose directly is read; only links found
    // inside a folder are left out.
    const facts = await stat(file);
    if (facts.isDirectory()) {
      // A link may lead back to where it stands.
      const entries = (await readdir(file, { withFileTypes: true })).filter((entry) => !entry.isSymbolicLink());
      const names = entries.map((entry) => entry.name).filter((entry) => !entry.startsWith('.'));
      // The name is joined with "/" on every system, while the path on disk uses the system's own
      // separator.
      for (const entry of names.toSorted()) await visit(join(file, entry), `${name}/${entry}`);
      return;
    }
    // The first kind that knows the ending wins. `hasOwn` keeps an ending such as "constructor"
    // from matching what every object inherits.
    const [, place] = places.find(([kind]) => Object.hasOwn(uploadKinds[kind].types, endingOf(name))) ?? [];
    if (!facts.isFile() || !place) return;
    // Only usable files count, across all chosen paths: the 200th still passes, and the 201st ends
    // the walk with nothing returned.
    if (++count > mostFiles) throw refuse('too_many', `Add at most ${mostFiles} files at once.`);
    if (name.length > longestName)
      throw refuse('name_too_long', `${basename(file)} sits too deep in its folder. Add it on its own.`);
    place.push({ file, name, bytes: facts.size });
  }

  for (const path of paths) await visit(path, basename(path));
  if (count === 0)
    throw refuse('wrong_kind', 'Choose images, videos, or JSON, Markdown, text, CSV, YAML or PDF files.');
  return found;
}
