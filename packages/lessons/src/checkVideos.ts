import { latestExport } from '@vantora/exports/exportMeta.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { makeFolders } from '@vantora/system/files/writeWhole.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createHash, randomUUID } from 'node:crypto';
import { readdir, rename, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

const longestMs = 180_000;

interface VideoParts {
  /** Holds one draft for each project. */
  folder: Folder;
  signatureOf: (project: Folder) => Promise<string>;
  /** Renders a draft of the film. */
  film: (project: Folder, file: string, signal: AbortSignal) => Promise<unknown>;
  signal: AbortSignal;
}

/** Videos of films as they are now, for checks to look at. An older one would show another film. */
export function createCheckVideos({ film, folder, signal, signatureOf }: VideoParts) {
  const underWay = new Map<string, Promise<string | undefined>>();

  async function exported(project: Folder, state: string): Promise<string | undefined> {
    const latest = await latestExport(project, { strict: true });
    return latest?.fingerprint === state && latest.path.toLowerCase().endsWith('.mp4') ? latest.path : undefined;
  }

  async function make(project: Folder, state: string, name: string, own: string): Promise<string | undefined> {
    await makeFolders(folder);
    const part = join(folder, `${own}${randomUUID()}.part.mp4`);
    try {
      await film(project, part, AbortSignal.any([signal, timeLimit(longestMs)]));
      // Somebody has changed the film meanwhile: it shows neither the one nor the other.
      if ((await signatureOf(project)) !== state) return undefined;
      for (const other of await readdir(folder))
        if (other.startsWith(own) && !part.endsWith(other)) await rm(join(folder, other), { force: true });
      await rename(part, join(folder, name));
      return join(folder, name);
    } catch (failure) {
      if (!signal.aborted) noteError(failure, 'lessonDraft', { code: codeOf(failure) ?? '' });
      return undefined;
    } finally {
      await rm(part, { force: true });
    }
  }

  /** Nothing where there can be none. Who asks at the same time gets the same one. */
  return async (project: Folder): Promise<string | undefined> => {
    const state = await signatureOf(project);
    const own = `${projectIdOf(project)}-`;
    const name = `${own}${createHash('sha256').update(state).digest('hex').slice(0, 16)}.mp4`;
    const known =
      (await exported(project, state)) ?? ((await unlessMissing(stat(join(folder, name)))) && join(folder, name));
    if (known) return known;
    const making = underWay.get(name) ?? make(project, state, name, own).finally(() => underWay.delete(name));
    underWay.set(name, making);
    return making;
  };
}
