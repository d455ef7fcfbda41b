import { type Blended, blendEpisode, pictureOf } from '@vantora/podcast/joins/blendEpisode.ts';
import { dropBlendResult, keepBlendResult, readBlendResult } from '@vantora/podcast/joins/blendResult.ts';
import { createBackground } from '@vantora/podcast/background.ts';
import { readRows } from '@vantora/podcast/episode/readEpisode.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import type { BlendState } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { footageOf } from '../footage/footageService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';
import { podcastOf } from './podcastService.ts';

const blendStep: StepInfo = { label: 'Cuts blended' };

/** What goes on behind a finished episode. The person can work meanwhile, and it lands only if the episode is still that one. */
export const cutWorkOf = oncePerApp((host: Host) => {
  const { joints, quit } = host;
  const podcast = podcastOf(host);
  const { writes } = studioOf(host);
  const { copies, lookAt } = footageOf(host);
  const blends = createBackground<BlendState>(podcast.tell);
  /** By project: what each work was begun for. */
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
        const rows = await readRows(project);
        if (rows) begun.set(project, pictureOf(rows));
        return done(await blendEpisode(project, { ...how, lookAt, copies, step, writes }));
      },
      stopped: () => ({ ...hard('The blending was stopped, so the cuts stay hard.'), again: true }),
      failed(failure) {
        if (!isRefusal(failure)) noteError(failure, 'blendEpisode');
        return { ...hard(`The cuts stay hard: ${(failure as Error).message}`), again: true };
      },
    });
  }

  podcast.addFields(async (project) => {
    const running = blends.of(project);
    const { entryId = null, progress = null, result } = running ?? {};
    const state = running ? (result ?? { state: 'blending', progress, entryId }) : await readBlendResult(project);
    return state && (await readRows(project)) ? { blend: state } : {};
  });
  podcast.onCancel(blends.stop);
  quit.step('work', 'blended cuts', blends.stopAll);
  joints.hear('projectMove', async (project) => {
    await blends.forget(project);
    return () => undefined;
  });
  // An episode that is taken back needs nothing more.
  joints.hear('historyChanged', (project) => {
    const work = blends.of(project);
    if (!work || work.result) return;
    void readRows(project).then((rows) => {
      if (begun.has(project) && (!rows || pictureOf(rows) !== begun.get(project))) return blends.forget(project);
    });
  });

  return {
    blend,
    /** Why the cuts cannot be blended again just now goes to the person. */
    async blendAgain(project: Folder): Promise<void> {
      podcast.runs.assertIdle(project, 'Something is running in this project. Blend again once it ends.');
      const running = blends.of(project);
      if (running && !running.result)
        throw new Refusal('The cuts are already being blended. Blend again once that ends.');
      if (!(await readRows(project)))
        throw new Refusal("This cut can't be blended again. Change the cut to try again.");
      blend(project, running?.entryId ?? null);
    },
    /** Settles when no cut of the project is being blended. */
    blended: async (project: Folder): Promise<void> => blends.of(project)?.done,
  };
});
