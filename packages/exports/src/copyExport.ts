import { dirname, extname } from 'node:path';
import { recordMeta, type RenderMeta } from './exportMeta.ts';
import { placeExport, type PlaceFile } from './placeExport.ts';
import type { RenderJob, RenderParts } from './renderJob.ts';

export interface Copies {
  copies: string[];
  /** Why there are fewer than were asked for. */
  copiesError?: string;
}

/** More files of one export, each with a record of its own. A copy that fails ends the copies, not the export. */
export async function copyExport(
  job: RenderJob,
  saved: string,
  meta: RenderMeta,
  { beforeSave, placeFile }: Pick<RenderParts, 'beforeSave' | 'placeFile'>,
): Promise<Copies> {
  const copies: string[] = [];
  const { dir } = job.options.project;
  const placement = {
    ...{ folder: dirname(saved), name: job.name, ending: extname(saved), signal: job.stop.signal },
    announce: (path: string) => beforeSave(dir, path),
  };
  // Under a second name, a change of one would change them all.
  const copy: PlaceFile = (_operation, ...rest) => placeFile('copy', ...rest);
  try {
    for (let number = 2; number <= (job.files ?? 1); number += 1) {
      const exportedTo = await placeExport(saved, placement, copy);
      copies.push(exportedTo);
      await recordMeta(dir, `${job.id}-copy${number}`, {
        ...meta,
        exportedTo,
        durationMs: 0,
        copyOf: job.id,
      });
    }
    return { copies };
  } catch (failure) {
    return { copies, copiesError: (failure as Error).message };
  }
}
