/*
 * Keeps the list of a project's media and folders in step with the disk, and runs the ways by
 * which new files come in. Dropped files, confirmed folders and library files all pass through
 * `bring`, which counts running imports, refreshes the list, and then sets either a note or an
 * error. A folder takes one step more: it is looked through first and waits in `asked` until
 * `take` or `letGo`.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { LibraryFile } from '@vantora/studio-contracts/media/importRecords.ts';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useCallback, useEffect, useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import { fileName } from '../../media/fileWords.ts';
import { listProjectMedia } from '../../media/projectMedia.ts';
import { importFiles, type Imported } from '../../studio/saves/importFiles.ts';
import { lookInto, readDrop, type AskedFolders } from './droppedFolders.ts';

/** Milliseconds for which files that just came in are marked. */
const MARKED = 4_000;

/** One copy is enough: the file that is there is shown instead. */
function hereAlready([first, ...others]: readonly ProjectPath[]): string {
  // For three paths `others` holds two, so the sentence says "3 files were here already."
  if (!first) return '';
  return others.length > 0 ? `${others.length + 1} files were here already.` : `${fileName(first)} was here already.`;
}

export function useShelf({ id, path }: Pick<RecentProject, 'id' | 'path'>) {
  const [items, setItems] = useState<ListedMedia[]>();
  const [folders, setFolders] = useState<ProjectPath[]>([]);
  const [arrived, setArrived] = useState<ProjectPath[]>([]);
  /** More can be dropped while some still come in. */
  const [running, setRunning] = useState(0);
  const [error, setError] = useState('');
  const [note, setNote] = useState('');
  const [asked, setAsked] = useState<AskedFolders | null>(null);

  // Media and folders are set together once both have answered. A failure becomes the error text
  // and is not passed on, so callers can await this without catching.
  const refresh = useCallback(
    () =>
      Promise.all([listProjectMedia(id), desktop.media.folders(path)]).then(
        ([listed, known]) => {
          setItems(listed);
          setFolders(known);
        },
        (failure: unknown) => setError(failureSentence(failure)),
      ),
    [id, path],
  );
  useEffect(() => {
    void refresh();
    const hear = ({ projectPath }: { projectPath: string }) => {
      if (projectPath === path) void refresh();
    };
    // Both sources report on any project, hence the comparison of paths in `hear`.
    const stops = [desktop.watcher.onChange(hear), desktop.media.onLearned(hear)];
    return () => stops.forEach((stop) => stop());
  }, [refresh, path]);

  useEffect(() => {
    if (arrived.length === 0) return;
    // A further arrival replaces the list and starts the four seconds anew.
    const timer = setTimeout(() => setArrived([]), MARKED);
    return () => clearTimeout(timer);
  }, [arrived]);

  async function bring(work: () => Promise<Imported>) {
    setError('');
    setNote('');
    // Counted from the previous value, because imports can overlap: with two running, the first to
    // end leaves 1 and `importing` stays true.
    setRunning((count) => count + 1);
    try {
      const { existing = [], files, note: left } = await work();
      // The list is read before the files are marked, so that the marks find their tiles.
      await refresh();
      setArrived(files);
      // What came in is worth more than what did not.
      if (files.length > 0) setNote([hereAlready(existing), left].filter(Boolean).join(' '));
      else setError(left);
    } catch (failure) {
      setError(failureSentence(failure, 'Could not add those files'));
    } finally {
      setRunning((count) => count - 1);
    }
  }

  const add = (files: readonly File[]) => files.length > 0 && void bring(() => importFiles(id, files));

  async function ask(folders: ReturnType<typeof readDrop>['folders']) {
    try {
      const found = await lookInto(folders);
      // A folder with a film in it is worth asking about even when it holds no media.
      if (found.mediaCount > 0 || found.film) setAsked(found);
      else setError(found.note || 'There are no videos, images or sounds in that folder.');
    } catch (failure) {
      setError(failureSentence(failure, 'Could not read that folder.'));
    }
  }

  return {
    items,
    /** Also those that hold nothing. */
    folders,
    refresh,
    arrived,
    importing: running > 0,
    error,
    setError,
    note,
    add,
    /** Files come in at once; what is to come of a folder is asked first. */
    drop(data: DataTransfer) {
      const { files, folders } = readDrop(data);
      add(files);
      if (folders.length > 0) void ask(folders);
    },
    asked,
    letGo: () => setAsked(null),
    take: () =>
      asked &&
      void bring(async () => {
        // What was left out while looking through the folder is told together with what the import
        // itself left out.
        const imported = await importFiles(id, asked.files);
        return { ...imported, note: [imported.note, asked.note].filter(Boolean).join(' ') };
      }),
    addFromLibrary: ({ sha }: LibraryFile) =>
      void bring(async () => {
        // The answer names its files by `relPath` and gives several notes; both are brought into
        // the shape that `bring` expects.
        const { files, notes } = await desktop.media.libraryImport(path, sha);
        return { files: files.map(({ relPath }) => relPath), note: notes.join(' ') };
      }),
  };
}
