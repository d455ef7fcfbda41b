import {
  leftOutNote,
  MOST_FOLDER_ENTRIES,
  MOST_FOLDER_FILES,
  type LeftOut,
} from '@vantora/studio-contracts/media/leftOutNote.ts';
import { hiddenFromMedia, isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { recentProjects } from '../../frame/project/recentProjects.ts';

/** Folders that were dropped: nothing of them comes in before the person has said so. */
export interface AskedFolders {
  name: string;
  mediaCount: number;
  files: File[];
  /** What of them would not come in, where the import cannot tell. */
  note: string;
  /** It is one of the person's films. */
  film?: RecentProject;
}

interface Dropped {
  file: File;
  entry: FileSystemEntry | null;
}

/** What a drop carries can only be asked for while it is told. */
export function readDrop(data: DataTransfer) {
  const all = [...data.items].flatMap((item): Dropped[] => {
    const file = item.getAsFile();
    return file ? [{ file, entry: item.webkitGetAsEntry() }] : [];
  });
  return {
    files: all.filter(({ entry }) => !entry?.isDirectory).map(({ file }) => file),
    folders: all.filter(({ entry }) => entry?.isDirectory),
  };
}

export async function lookInto(folders: readonly Dropped[]): Promise<AskedFolders> {
  const looked = await Promise.all(folders.map(lookIntoOne));
  const films = looked.flatMap(({ film }) => film ?? []);
  return {
    name: folders.map(({ file }) => file.name).join(', '),
    mediaCount: looked.reduce((sum, { mediaCount }) => sum + mediaCount, 0),
    files: looked.flatMap(({ files }) => files),
    note: looked.map(({ note }) => note).join(' '),
    ...(looked.length === 1 && films[0] && { film: films[0] }),
  };
}

async function lookIntoOne({ entry, file }: Dropped): Promise<Omit<AskedFolders, 'name'>> {
  const path = await desktop.assets.pathOf(file);
  if (!path) {
    const { files, ...left } = await mediaBelow(entry as FileSystemDirectoryEntry);
    return { files, mediaCount: files.length, note: leftOutNote(left) ?? '' };
  }
  // The app reads the folder itself, and says what it has left out.
  const { mediaCount } = await desktop.assets.inspectDrop([path]);
  const film = recentProjects().find((one) => one.path === path);
  return { files: [file], mediaCount, note: '', ...(film && { film }) };
}

/** A browser tab reads the folder, since it may not say where it lies. */
async function mediaBelow(top: FileSystemDirectoryEntry): Promise<LeftOut & { files: File[] }> {
  const files: File[] = [];
  const skipped = { links: 0, notMedia: 0, overCap: 0 };
  let seen = 0;
  async function walk(folder: FileSystemDirectoryEntry): Promise<void> {
    for (const entry of await entriesOf(folder)) {
      seen += 1;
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
async function entriesOf(folder: FileSystemDirectoryEntry): Promise<FileSystemEntry[]> {
  const reader = folder.createReader();
  const all: FileSystemEntry[] = [];
  for (;;) {
    const batch = await new Promise<FileSystemEntry[]>((settle, fail) => reader.readEntries(settle, fail));
    if (batch.length === 0) return all;
    all.push(...batch);
  }
}
