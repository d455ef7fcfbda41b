/*
 * Lists a project's files as a map by path, and lists them again when the watcher or the media
 * tell of that project. The answers are numbered by request, so that a late one cannot undo a
 * newer one.
 */
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { noteError } from '../frame/reports.ts';

export type FileFacts = ReadonlyMap<ProjectPath, ListedMedia>;

/** What is known of a project's files, kept true; nothing until the first answer. */
export function useFileFacts(project: Folder): FileFacts | undefined {
  const [facts, setFacts] = useState<FileFacts>();
  useEffect(() => {
    /** An earlier answer may come after a later one. */
    let [asked, shown] = [0, 0];
    function refresh() {
      const own = ++asked;
      return desktop.media.list(project, { pages: true, allFiles: true }).then(
        (files) => {
          // If request 2 answers first, `shown` is 2, and request 1 is dropped when it arrives.
          if (own < shown) return;
          shown = own;
          setFacts(new Map(files.map((file) => [file.path, file])));
        },
        (failure: unknown) => {
          noteError(failure, 'viewer');
          // Before any answer a failure gives an empty map, so that who waits for the facts can go
          // on; facts already known stay.
          if (shown === 0) setFacts((known) => known ?? new Map());
        },
      );
    }
    const hear = ({ projectPath }: { projectPath: Folder }) => projectPath === project && void refresh();
    const stops = [desktop.watcher.onChange(hear), desktop.media.onLearned(hear)];
    void refresh();
    return () => {
      // No number reaches Infinity, so an answer that arrives after the cleanup changes nothing.
      shown = Infinity;
      stops.forEach((stop) => stop());
    };
  }, [project]);
  return facts;
}
