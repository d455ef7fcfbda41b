/*
 * Tells whether a project's newest export can go on a review page. It sets the fingerprint kept
 * with the export against the project's signature now; only an existing .mp4 whose fingerprint
 * matches is `ready` and comes with its file.
 */
import { latestExport } from '@vantora/exports/exportMeta.ts';
import type { ShareVersion } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { stat } from 'node:fs/promises';
import { extname } from 'node:path';

export interface ReadyExport {
  file: string;
  exportedAt: Epoch;
  fingerprint: string;
}

/** The project's newest export, as far as a review page is concerned. */
export interface ExportSource {
  state: ShareVersion['source'];
  /** Another text for another export, and for another state of the project. */
  key: string;
  /**
   * Of the project as it is now, not of the export.
   */
  fingerprint: string;
  ready: ReadyExport | null;
}

export type ReadSource = (project: Folder) => Promise<ExportSource>;

export function createSourceReader(signatureOf: (project: Folder) => Promise<string>): ReadSource {
  return async (project) => {
    const [latest, fingerprint] = await Promise.all([latestExport(project), signatureOf(project)]);
    const source = { fingerprint, key: `${latest?.id} ${fingerprint}`, ready: null };
    // The order decides: an outdated .mov is `not-mp4`, not `stale`, and a deleted file is `none`
    // whatever its type.
    if (!latest || !(await isFile(latest.path))) return { ...source, state: 'none' };
    if (extname(latest.path).toLowerCase() !== '.mp4') return { ...source, state: 'not-mp4' };
    if (latest.fingerprint !== fingerprint) return { ...source, state: 'stale' };
    return { ...source, state: 'ready', ready: { file: latest.path, exportedAt: latest.at, fingerprint } };
  };
}

/**
 * A folder or a path that can't be looked up counts as no file.
 */
const isFile = (path: string) =>
  stat(path).then(
    (facts) => facts.isFile(),
    () => false,
  );
