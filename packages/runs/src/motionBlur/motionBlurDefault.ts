/*
 * Wraps a run history so that a film page changed during a run can get blur attributes as the run
 * ends. The page is read at `begin` and again at `end`, and the two texts are compared. The flag
 * counts as it stands at `begin`.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject, readInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { existsSync } from 'node:fs';
import { withSubtleBlur } from './withSubtleBlur.ts';
import type { RunHistory } from '../runWindows.ts';

/** Talk is not blurred. */
const episodeFile = 'episode.json';

/**
 * A page that can't be read gives undefined, so a film first made in this run differs from
 * `before` and can be blurred.
 */
const readMain = (project: Folder) => readInside(project, FILM_PAGE).then(String, () => undefined);

/** A film that a run has written gets a little motion blur, as a part of that run's step. */
export function withDefaultMotionBlur(
  history: RunHistory,
  isPersonWrite: (project: Folder, file: string) => Promise<boolean>,
): RunHistory {
  async function addBlur(project: Folder, before: string | undefined) {
    const now = await readMain(project);
    const blurred = now === undefined || now === before ? undefined : withSubtleBlur(now);
    if (!blurred || existsSync(await insideProject(project, episodeFile))) return;
    if (await isPersonWrite(project, FILM_PAGE)) return;
    await withFileLock(project, async () => {
      // `blurred` was made from `now` before the lock was held, so a page that has changed since
      // is left as it is.
      if ((await readMain(project)) === now) await writeInside(project, FILM_PAGE, blurred);
    });
  }

  return {
    async begin(project) {
      const run = await history.begin(project);
      if (flagNow('desktop-motion-blur-default') !== true) return run;
      const before = await readMain(project);
      return {
        ...run,
        async end(by) {
          // Awaited before the inner `end`, which still runs when this fails.
          await addBlur(project, before).catch((failure: unknown) => noteError(failure, 'motionBlurDefault'));
          return run.end(by);
        },
      };
    },
  };
}
