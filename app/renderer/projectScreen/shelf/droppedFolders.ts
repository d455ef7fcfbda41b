import { leftOutNote } from '@vantora/studio-contracts/media/leftOutNote.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { recentProjects } from '../../frame/project/recentProjects.ts';
import { mediaBelow } from '../../media/mediaBelow.ts';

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
  // A browser tab may not say where it lies.
  if (!path) {
    const { files, ...left } = await mediaBelow(entry as FileSystemDirectoryEntry);
    return { files, mediaCount: files.length, note: leftOutNote(left) ?? '' };
  }
  // The app reads the folder itself, and says what it has left out.
  const { mediaCount } = await desktop.assets.inspectDrop([path]);
  const film = recentProjects().find((one) => one.path === path);
  return { files: [file], mediaCount, note: '', ...(film && { film }) };
}
