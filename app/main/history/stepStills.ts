/*
 * Makes small JPEG pictures of a film as it stood at a point of its history, and keeps them as
 * data URLs. A request is turned into a point and a key, and a picture known under that key,
 * finished or still being made, is shared. Otherwise the one under way is stopped, and the past
 * project is opened in a hidden page, moved to the wanted time and captured.
 */
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { CAPTURE_PARAM, PAGE_GLOBALS } from '@vantora/core/marks.ts';
import type { HiddenPages } from '@vantora/shell/types.ts';
import { historyStart, pointBefore } from '@vantora/studio-server/history/steps.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { PastProjects } from './pastProjects.ts';
import type { ProjectHistories } from './projectHistories.ts';

const kept = 40;
const widest = 480;
const longestMs = 20_000;

export interface StepStillsParts {
  histories: Pick<ProjectHistories, 'historyFor'>;
  past: Pick<PastProjects, 'show'>;
  addressOf: (projectId: string) => string;
  hidden: Pick<HiddenPages, 'open'>;
}

/** What the film looked like before and after a step. One picture is made at a time: the pointer has moved on. */
export function createStepStills({ histories, past, addressOf, hidden }: StepStillsParts) {
  const stills = new Map<string, Promise<string | null>>();
  let making: { key: string; stop: AbortController } | undefined;

  async function make(project: Folder, point: string, at: Seconds, signal: AbortSignal): Promise<string | null> {
    return past.show(project, point, async ({ id, dir }) => {
      const facts = compositionFactsOf(await readFile(join(dir, 'index.html'), 'utf8'));
      if (!facts) return null;
      const { width, height } = facts;
      const url = `${addressOf(id)}?${CAPTURE_PARAM}`;
      // A film 1920 wide is scaled by 480 / 1920 = 0.25; one 320 wide stays at 1, since nothing is
      // enlarged.
      const page = await hidden.open({ url, width, height, scale: Math.min(1, widest / width), signal });
      try {
        await page.run(`new Promise((ready) => {
          const look = () => (window.${PAGE_GLOBALS.renderReady} ? ready() : setTimeout(look, 30));
          look();
        })`);
        await page.run(`window.${PAGE_GLOBALS.player}.renderSeek(${at})`);
        const picture = await page.capture({ type: 'jpeg', quality: 80 });
        return `data:image/jpeg;base64,${Buffer.from(picture).toString('base64')}`;
      } finally {
        await page.close();
      }
    });
  }

  return async function stepStill(
    project: Folder,
    stepId: string,
    side: 'before' | 'after',
    at: Seconds,
  ): Promise<string | null> {
    // 2.349 and 2.351 both become 2.35 and so share one key; a time below zero becomes 0.
    const time = Math.max(0, Math.round(at * 100) / 100);
    const steps = (await histories.historyFor(project)).list();
    if (!steps.some(({ id }) => id === stepId)) return null;
    const point = side === 'after' ? stepId : pointBefore({ steps }, stepId);
    const key = [project, point === historyStart ? `start of ${project}` : point, time].join('\n');
    const known = stills.get(key);
    if (known) return known;

    if (making) {
      making.stop.abort(new Refusal('Another picture was asked for.'));
      stills.delete(making.key);
    }
    const mine = { key, stop: new AbortController() };
    making = mine;
    const signal = AbortSignal.any([mine.stop.signal, AbortSignal.timeout(longestMs)]);
    // Failures become null, so whoever waits sees no rejection. Running out of time is noted;
    // being replaced by a newer request is not.
    const still = make(project, point, time, signal).catch((failure: unknown) => {
      if (!mine.stop.signal.aborted) noteError(failure, 'stepStill');
      return null;
    });
    // Stored before it is awaited, so that a second request for the same picture joins this one
    // instead of stopping it.
    stills.set(key, still);
    const picture = await still;
    // A newer request may have put its own entry here, which must stay so that it can still be
    // stopped.
    if (making === mine) making = undefined;
    if (picture === null) stills.delete(key);
    // A Map goes through its keys in the order of insertion, so the 41st picture pushes out the
    // first.
    for (const oldest of stills.keys()) {
      if (stills.size <= kept) break;
      stills.delete(oldest);
    }
    return picture;
  };
}
