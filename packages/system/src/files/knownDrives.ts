import { noteError } from '../reports/noteError.ts';
import { realpath, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { readKeptNow, writeKept } from './keptRecord.ts';
import { answerFrom } from './notAnswering.ts';
import { unlessMissing } from './retryWhileBusy.ts';
import { isWithin } from './unreadable.ts';

/**
 * On which drives the folders lie that the person saves to. A drive that is away can leave its empty folder behind: what is
 * saved there is lost from sight when it is back. `file` remembers them, since the app may start while one is away.
 */
export function createKnownDrives(file: string) {
  const drives = new Map(Object.entries(readKeptNow(file, {})).filter(([, drive]) => typeof drive === 'string'));
  const keep = () =>
    writeKept(file, Object.fromEntries(drives)).catch((failure: unknown) => noteError(failure, 'knownDrives'));

  return {
    /** `place` is the person's word for the folder: "export folder". */
    async isAway(folder: string, place: string): Promise<boolean> {
      const drive = await answerFrom(place, () => driveOf(folder));
      const known = drives.get(folder);
      if (typeof known === 'string') return drive === undefined || !isWithin(known, drive);
      if (drive !== undefined) {
        drives.set(folder, drive);
        await keep();
      }
      return false;
    },
    /** The person has chosen the folder as it lies now. */
    async choose(folder: string): Promise<void> {
      const drive = await driveOf(folder);
      if (drive === undefined) drives.delete(folder);
      else drives.set(folder, drive);
      await keep();
    },
  };
}

/**
 * Where the drive hangs in on which a path lies, or would lie; nothing for the one at the top of all folders. A drive's
 * number changes each time it is plugged in.
 */
async function driveOf(path: string): Promise<string | undefined> {
  const real = await unlessMissing(realpath(path));
  if (real === undefined) return dirname(path) === path ? undefined : driveOf(dirname(path));
  const { dev } = await stat(real);
  for (let folder = real; folder !== dirname(folder); folder = dirname(folder)) {
    if ((await stat(dirname(folder))).dev !== dev) return folder;
  }
  return undefined;
}
