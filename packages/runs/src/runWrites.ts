import { isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ChangeBatch } from '@vantora/system/files/watch/watchFolder.ts';

import { isExportRecord } from '@vantora/exports/exportMeta.ts';
import { addWrite } from './foldEvent.ts';
import type { JobRecord } from './jobRecord.ts';

export interface WriteParts {
  /** Done once every later change will be heard. Answers the stop. `gone`: no more will be. */
  watch: (
    project: Folder,
    hearer: {
      changed: (batch: ChangeBatch) => Promise<void>;
      gone: () => void;
      /** Some changes may not be heard any more. */
      trouble: (failure: Error) => void;
    },
  ) => Promise<() => void>;
  /** Whether what the file holds now was saved by the person. */
  isPersonWrite: (project: Folder, path: string) => Promise<boolean>;
  filesOf: (project: Folder) => Promise<string[]>;
  publish: (job: JobRecord) => void;
}

/**
 * Agents also write by commands, of which their output tells nothing. So the project is watched while one works: from
 * its first write on, the pages keep the person's hands off the film.
 */
export function hearRunWrites(
  job: JobRecord,
  { filesOf, isPersonWrite, publish, watch }: WriteParts,
): () => Promise<void> {
  const { projectPath: project } = job;
  const before = filesOf(project).then(
    (paths) => new Set(paths),
    () => undefined,
  );
  let isOver = false;

  async function changed({ changes }: ChangeBatch) {
    const moved = new Set(changes.map(({ movedFrom }) => movedFrom));
    // An export that ends meanwhile is the app's work, and no reason to lock the film.
    const heard = changes.filter(({ path }) => !moved.has(path) && !isExportRecord(path));
    for (const { at, gone, movedFrom, path } of heard) {
      const isNew = !gone && !movedFrom && (await before)?.has(path) === false;
      if ((await isPersonWrite(project, path)) || isOver || !isAtWork(job)) continue;
      const known = job.log.find((entry) => entry.kind === 'write' && entry.path === path);
      // A file that the run made and took away again is none of its work.
      if (gone && known?.kind === 'write' && known.created) job.log = job.log.filter((entry) => entry !== known);
      else addWrite(job, { path, at, movedFrom, unheard: true, ...(isNew && { created: true }) });
      publish(job);
    }
  }

  /** Nobody could tell any more when it writes, so it counts as writing. */
  function fail(failure: unknown) {
    if (isOver || job.holdsTimeline) return;
    console.warn(`[run lock] ${project}: cannot hear the run's writes, so it holds the timeline:`, failure);
    job.holdsTimeline = true;
    publish(job);
  }

  const watching = watch(project, { changed, gone: () => fail(new Error('the folder is gone')), trouble: fail }).catch(
    fail,
  );
  return async () => {
    isOver = true;
    delete job.holdsTimeline;
    void watching.then((stop) => stop?.());
  };
}
