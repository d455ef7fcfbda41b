import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { noteError } from '../frame/reports.ts';

export type FileFacts = ReadonlyMap<ProjectPath, ListedMedia>;

/** What is known of a project's files, kept true; nothing until the first answer. */
export function useFileFacts(project: Folder): FileFacts | undefined {
  const [facts, setFacts] = useState<FileFacts>();
  useEffect(() => {
    let isOver = false;
    const refresh = () =>
      desktop.media.list(project, { pages: true, allFiles: true }).then(
        (files) => isOver || setFacts(new Map(files.map((file) => [file.path, file]))),
        (failure: unknown) => {
          noteError(failure, 'viewer');
          if (!isOver) setFacts((known) => known ?? new Map());
        },
      );
    const hear = ({ projectPath }: { projectPath: Folder }) => projectPath === project && void refresh();
    const stops = [desktop.watcher.onChange(hear), desktop.media.onLearned(hear)];
    void refresh();
    return () => {
      isOver = true;
      stops.forEach((stop) => stop());
    };
  }, [project]);
  return facts;
}
