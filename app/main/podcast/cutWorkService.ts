import { seatCameras } from '@vantora/podcast/framing/madeWide.ts';
import { type Blended, blendEpisode } from '@vantora/podcast/joins/blendEpisode.ts';
import { dropBlendResult, keepBlendResult, readBlendResult } from '@vantora/podcast/joins/blendResult.ts';
import { createBackground } from '@vantora/podcast/background.ts';
import { readRows } from '@vantora/podcast/episode/readEpisode.ts';
import { cleanEpisode } from '@vantora/podcast/noise/cleanEpisode.ts';
import {
  dropCleanResult,
  keepCleanResult,
  keepNoiseRate,
  readCleanResult,
  readNoiseRate,
} from '@vantora/podcast/noise/cleanResult.ts';
import { createSoundCleaner } from '@vantora/podcast/noise/soundCleaner.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import type { BlendState, NoiseState } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { join } from 'node:path';
import { footageOf } from '../footage/footageService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';
import { transcriptsOf } from '../words/transcriptService.ts';
import { podcastOf } from './podcastService.ts';

const blendStep: StepInfo = { label: 'Cuts blended' };
const cleanStep: StepInfo = { label: 'Sound cleaned' };

/** What goes on behind a finished episode. The person can work meanwhile, and it lands only if the episode is still that one. */
export const cutWorkOf = oncePerApp((host: Host) => {
  const { joints, quit } = host;
  const podcast = podcastOf(host);
  const { writes } = studioOf(host);
  const { copies, lookAt } = footageOf(host);
  const { hashOf, known: words } = transcriptsOf(host);
  const cleaner = createSoundCleaner();
  const rateFile = join(host.paths.data, 'podcast-noise-rate.json');
  const blends = createBackground<BlendState>(podcast.tell);
  const cleanUps = createBackground<NoiseState>(podcast.tell);
  /** By project: what is kept in the cut that they work for. */
  const begun = new Map<Folder, string>();

  /** `step`: the episode's own in the history, which the blends join while nothing has come after it. */
  function blend(project: Folder, entryId: string | null, step: StepInfo = blendStep): void {
    const done = async (result: Blended): Promise<BlendState> => {
      const state = { ...result, entryId };
      await keepBlendResult(project, state).catch((failure: unknown) => noteError(failure, 'keepBlendResult'));
      return state;
    };
    const hard = (why: string) => ({ state: 'done', entryId, blended: 0, hardSame: 0, joinNote: why }) as const;
    blends.start(project, {
      entryId,
      async run(how) {
        await dropBlendResult(project);
        return done(await blendEpisode(project, { ...how, lookAt, copies, step, writes }));
      },
      stopped: () => ({ ...hard('The blending was stopped, so the cuts stay hard.'), again: true }),
      failed(failure) {
        if (!isRefusal(failure)) noteError(failure, 'blendEpisode');
        return { ...hard(`The cuts stay hard: ${(failure as Error).message}`), again: true, failure: 'other' };
      },
    });
  }

  /** Begins once no cut is being blended any more: each writes the episode's page. */
  function clean(project: Folder, entryId: string | null, step: StepInfo = cleanStep): void {
    cleanUps.start(project, {
      entryId,
      async run(how) {
        await dropCleanResult(project);
        await blends.of(project)?.done;
        how.signal.throwIfAborted();
        const cleaned = await cleanEpisode(project, {
          ...{ ...how, cleaner, hashOf, step, words, writes },
          measured: (rate) => void keepNoiseRate(rateFile, rate).catch(() => undefined),
        });
        await keepCleanResult(project, entryId, cleaned).catch((failure: unknown) =>
          noteError(failure, 'keepCleanResult'),
        );
        return (await readCleanResult(project)) ?? { state: 'stopped', entryId };
      },
      stopped: () => ({ state: 'stopped', entryId }),
      failed(failure) {
        if (!isRefusal(failure)) noteError(failure, 'cleanEpisode');
        return { state: 'failed', note: (failure as Error).message, entryId };
      },
    });
  }

  // What was done holds only while the film has it: the person may have taken it back since.
  async function blendedNow(project: Folder): Promise<BlendState | undefined> {
    const result = blends.of(project)?.result;
    return result?.state === 'done' && result.blended === 0 ? result : readBlendResult(project);
  }
  async function cleanedNow(project: Folder): Promise<NoiseState | undefined> {
    const result = cleanUps.of(project)?.result;
    return result && result.state !== 'done' ? result : readCleanResult(project);
  }

  podcast.addFields(async (project) => {
    const running = cleanUps.of(project);
    const { entryId = null, progress = null, result } = running ?? {};
    const isOpen = running && !result;
    const state = isOpen ? { state: 'cleaning' as const, progress, entryId } : await cleanedNow(project);
    return state && (await readRows(project)) ? { noise: state } : {};
  });
  podcast.addFields(async (project) => {
    const running = blends.of(project);
    const { entryId = null, progress = null, result } = running ?? {};
    const isOpen = running && !result;
    const state = isOpen ? { state: 'blending' as const, progress, entryId } : await blendedNow(project);
    return state && (await readRows(project)) ? { blend: state } : {};
  });
  podcast.addFields(async (_project, { analysis, labels }) =>
    seatCameras(labels, analysis.session.clips).length ? { madeWide: true } : {},
  );
  const works = [blends, cleanUps];
  podcast.onCancel((project) => Promise.all(works.map(({ stop }) => stop(project))));
  quit.step('work', 'blended cuts and clean sounds', async () => {
    await Promise.all(works.map(({ stopAll }) => stopAll()));
    cleaner.end();
  });
  const forget = (project: Folder) => Promise.all(works.map((work) => work.forget(project)));
  joints.hear('projectMove', async (project) => {
    await forget(project);
    return () => undefined;
  });
  // An episode that is taken back needs nothing more.
  joints.hear('historyChanged', (project) => {
    if (!begun.has(project)) return;
    void readRows(project).then((rows) => {
      // By now a new cut may have begun work of its own.
      if (JSON.stringify(rows?.keep) !== begun.get(project)) return forget(project);
    });
  });

  return {
    /** After each new cut. `step`: its own in the history. */
    async follow(
      project: Folder,
      entryId: string | null,
      { clean: isClean, step }: { clean: boolean; step?: StepInfo },
    ) {
      begun.set(project, JSON.stringify((await readRows(project))?.keep));
      blend(project, entryId, step);
      if (isClean && flagNow('desktop-podcast-noise') === true) clean(project, entryId, step);
      else await cleanUps.forget(project);
    },
    /** Why the cuts cannot be blended again just now goes to the person. */
    async blendAgain(project: Folder): Promise<void> {
      podcast.runs.assertIdle(project, 'Something is running in this project. Blend again once it ends.');
      if (blends.isRunning(project))
        throw new Refusal('The cuts are already being blended. Blend again once that ends.');
      if (cleanUps.isRunning(project)) throw new Refusal('The sound is being cleaned. Blend again once that ends.');
      if (!(await readRows(project)))
        throw new Refusal("This cut can't be blended again. Change the cut to try again.");
      blend(project, blends.of(project)?.entryId ?? null);
    },
    /** How long cleaning takes here, for whoever is asked whether they want it. */
    noiseRate: () => readNoiseRate(rateFile),
    /** Settles when no cut of the project is being blended. */
    blended: async (project: Folder): Promise<void> => blends.of(project)?.done,
    /** Settles when nothing writes the project any more, and tells whether its sound is clean. */
    async cleaned(project: Folder): Promise<NoiseState | undefined> {
      await cleanUps.of(project)?.done;
      return cleanedNow(project);
    },
  };
});
