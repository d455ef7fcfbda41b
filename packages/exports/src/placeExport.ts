import type { Folder } from '@vantora/studio-contracts/units.ts';
import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { folderNameFrom, freeName, takenBy } from '@vantora/projects/projectNames.ts';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

export type PlaceOperation = 'link' | 'copy' | 'probe';

/**
 * Gives a file a second name, or copies it whole; both fail with `EEXIST` rather than replace a file. A probe makes
 * `to` and removes it.
 */
export type PlaceFile = (operation: PlaceOperation, from: string, to: string, signal: AbortSignal) => Promise<void>;

export interface Placement {
  folder: Folder;
  /** "First boat to Holm" */
  name: string;
  /** ".mp4", with the dot. */
  ending: string;
  signal: AbortSignal;
  /** Hears each path before it is tried. */
  announce?: (path: string) => Promise<void>;
}

/** Saves a rendered film under the first free name of the folder. Answers its path; the render itself stays. */
export async function placeExport(
  render: string,
  { folder, name, ending, signal, announce }: Placement,
  placeFile: PlaceFile,
): Promise<string> {
  const there = await answerFrom('export folder', () => readdir(folder));
  const base = folderNameFrom(name) || 'Film';
  for (const taken = new Set(there); ;) {
    signal.throwIfAborted();
    const isTaken = takenBy(taken);
    const file = freeName(base, (wanted) => isTaken(wanted + ending), false) + ending;
    const path = join(folder, file);
    await announce?.(path);
    try {
      await placeFile('link', render, path, signal).catch((failure: unknown) => {
        // Another disk, or one without second names. After a link that hangs a copy would hang as well.
        if (['EEXIST', 'ETIMEDOUT'].includes(codeOf(failure) ?? '') || signal.aborted) throw failure;
        return placeFile('copy', render, path, signal);
      });
      return path;
    } catch (failure) {
      if (codeOf(failure) !== 'EEXIST') throw failure;
      taken.add(file); // another program has just taken the name
    }
  }
}
