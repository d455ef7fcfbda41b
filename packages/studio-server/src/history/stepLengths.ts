/*
 * Measures how many seconds a film lasted at a point of its history, by opening the page of that
 * past state and taking the length it reports. lengthAt keeps promises and not results, so callers
 * that ask for the same point during a measurement share it. A page without facts or length is
 * remembered as null, while a thrown failure is noted and forgotten, so the next call measures
 * again.
 */
import { readPlain } from '@vantora/system/files/readPlain.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { readPage } from '../reading/readPage.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { createRecentlyUsed } from '../media/recentlyUsed.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { PastProjects } from './pastProjects.ts';
import { join } from 'node:path';
import type { FilmPages } from '../captures/filmPages.ts';

const kept = 200;
const longestMs = 40_000;

export interface StepLengthParts {
  past: Pick<PastProjects, 'show'>;
  addressOf: (projectId: string) => string;
  filmPages: Pick<FilmPages, 'open'>;
}

/** How long a film was at a point of its history, where only its running page can tell. */
export function createStepLengths({ past, addressOf, filmPages }: StepLengthParts) {
  const known = createRecentlyUsed<Promise<Seconds | null>>({ count: kept });

  const measure = (project: Folder, point: string) =>
    past.show(project, point, async ({ id, dir }) => {
      // A page file that cannot be read counts as empty text instead of failing the measurement.
      const facts = await readPage('facts', await readPlain(join(dir, FILM_PAGE)).catch(() => ''));
      if (!facts) return null;
      const { width, height } = facts;
      const signal = timeLimit(longestMs);
      const page = await filmPages.open({ address: addressOf(id), size: { width, height }, queue: 'length', signal });
      await page.close();
      // Zero, a negative number and NaN all fail this comparison and become null.
      return page.seconds > 0 ? page.seconds : null;
    });

  return function lengthAt(project: Folder, point: string): Promise<Seconds | null> {
    const key = `${project}\n${point}`;
    const seconds =
      known.get(key) ??
      measure(project, point).catch((failure: unknown) => {
        noteError(failure, 'stepLength');
        known.forget(key);
        return null;
      });
    return known.keep(key, seconds);
  };
}
