import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useCallback, useEffect, useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import { listProjectMedia } from '../../media/projectMedia.ts';
import { importFiles } from '../../studio/saves/importFiles.ts';

/** Milliseconds for which files that just came in are marked. */
const MARKED = 4_000;

export function useShelf({ id, path }: Pick<RecentProject, 'id' | 'path'>) {
  const [items, setItems] = useState<ListedMedia[]>();
  const [arrived, setArrived] = useState<ProjectPath[]>([]);
  const [importing, setImporting] = useState(false);
  const [error, setError] = useState('');

  const refresh = useCallback(
    () =>
      listProjectMedia(id).then(setItems, (failure: unknown) => {
        setError(failureSentence(failure));
      }),
    [id],
  );
  useEffect(() => {
    void refresh();
    return desktop.watcher.onChange(({ projectPath }) => {
      if (projectPath === path) void refresh();
    });
  }, [refresh, path]);

  useEffect(() => {
    if (arrived.length === 0) return;
    const timer = setTimeout(() => setArrived([]), MARKED);
    return () => clearTimeout(timer);
  }, [arrived]);

  async function add(files: readonly File[]) {
    if (files.length === 0 || importing) return;
    setError('');
    setImporting(true);
    try {
      const { files: added, note } = await importFiles(id, files);
      await refresh();
      setArrived(added);
      setError(note);
    } catch (failure) {
      setError(failureSentence(failure, 'Could not add those files'));
    } finally {
      setImporting(false);
    }
  }

  return { items, arrived, importing, error, add };
}
