/*
 * Makes a small JPEG of the film as it was before or after a step, and returns it as a data URL.
 * stepStill turns the step and side into a point of the history, looks for a kept picture, and
 * otherwise stops the picture under way and starts its own. The stopped request answers null, just
 * as a failed one does.
 */
import { readPlain } from '@vantora/system/files/readPlain.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { readPage } from '../reading/readPage.ts';
import { historyStart, pointBefore } from './steps.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { createRecentlyUsed } from '../media/recentlyUsed.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { PastProjects } from './pastProjects.ts';
import type { ProjectHistories } from './projectHistories.ts';
import { join } from 'node:path';
import type { FilmStills } from '../captures/filmStills.ts';

const kept = 40;
const widest = 480;
const longestMs = 20_000;

export interface StepStillsParts {
  histories: Pick<ProjectHistories, 'historyFor'>;
  past: Pick<PastProjects, 'show'>;
  addressOf: (projectId: string) => string;
  stills: Pick<FilmStills, 'still'>;
}

/** What the film looked like before and after a step. One picture is made at a time: the pointer has moved on. */
export function createStepStills({ histories, past, addressOf, stills }: StepStillsParts) {
  const made = createRecentlyUsed<Promise<string | null>>({ count: kept });
  let making: { key: string; stop: AbortController } | undefined;

  async function make(project: Folder, point: string, at: Seconds, signal: AbortSignal): Promise<string | null> {
    return past.show(project, point, async ({ id, dir }) => {
      const facts = await readPage('facts', await readPlain(join(dir, FILM_PAGE)));
      if (!facts) return null;
      const { width, height } = facts;
      // Pictures are only ever made smaller: a film 1920 wide gets 480 / 1920 = 0.25, and one 320
      // wide stays at 1.
      const scale = Math.min(1, widest / width);
      const size = { width, height };
      const picture = await stills.still({
        address: addressOf(id),
        version: point,
        size,
        scale,
        at,
        type: 'jpeg',
        purpose: 'step-still',
        first: true,
        signal,
      });
      return picture && `data:image/jpeg;base64,${Buffer.from(picture).toString('base64')}`;
    });
  }

  return async function stepStill(
    project: Folder,
    stepId: string,
    side: 'before' | 'after',
    at: Seconds,
  ): Promise<string | null> {
    // Rounding to hundredths lets nearly equal times share one picture: 1.2345 becomes 1.23. A
    // negative time becomes 0.
    const time = Math.max(0, Math.round(at * 100) / 100);
    const steps = (await histories.historyFor(project)).list();
    if (!steps.some(({ id }) => id === stepId)) return null;
    const point = side === 'after' ? stepId : pointBefore({ steps }, stepId);
    // The key holds the point and not the side, so the picture after one step also serves as the
    // one before the next step.
    const key = [project, point === historyStart ? `start of ${project}` : point, time].join('\n');
    const known = made.get(key);
    if (known) return known;

    if (making) {
      making.stop.abort(new Refusal('Another picture was asked for.'));
      // The stopped promise will give null; left in the cache, it would be handed to the next
      // caller who wants that picture.
      made.forget(making.key);
    }
    const mine = { key, stop: new AbortController() };
    making = mine;
    const signal = AbortSignal.any([mine.stop.signal, timeLimit(longestMs)]);
    const still = make(project, point, time, signal).catch((failure: unknown) => {
      // Being stopped by a newer request is expected and not reported. The time limit aborts a
      // different signal, so running out of time is still noted.
      if (!mine.stop.signal.aborted) noteError(failure, 'stepStill');
      return null;
    });
    const picture = await made.keep(key, still);
    // A newer call may have put its own entry here by now. Clearing that one would leave its
    // picture impossible to stop.
    if (making === mine) making = undefined;
    if (picture === null) made.forget(key);

    return picture;
  };
}
