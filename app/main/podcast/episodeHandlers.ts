/*
 * Answers the calls that make an episode, estimate its length, offer the last settings and undo a
 * cut, and adds the episode and its show notes to the podcast's status. Project paths go through
 * `check` before they are used. The work itself is done by the services; what is settled here is
 * which answer each kind of failure becomes.
 */
import { readEpisode } from '@vantora/podcast/episode/readEpisode.ts';
import { readShowNotes } from '@vantora/podcast/notes/showNotes.ts';
import { readLastSettings, saveLastSettings } from '@vantora/podcast/plan/lastSettings.ts';
import { PlanRefused } from '@vantora/podcast/plan/checkPlan.ts';
import { fillerSettingOf } from '@vantora/podcast/plan/planCuts.ts';
import { records } from '@vantora/podcast/projectPaths.ts';
import { readCameraRecord } from '@vantora/podcast/session/cameraRecord.ts';
import { WordsRefusal } from '@vantora/podcast/words/writeDown.ts';
import { readSessionWords } from '@vantora/podcast/words/sessionWords.ts';
import type { EpisodeMade, podcastCutBridge } from '@vantora/studio-contracts/bridge/areas/podcast/cut.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import { silenceSettingOf } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { answered } from './answered.ts';
import { cutWorkOf } from './cutWorkService.ts';
import { episodesOf, VoicesRefusal } from './episodeService.ts';
import { episodeThreadOf } from './episodeThreadService.ts';
import { podcastOf } from './podcastService.ts';
import { undoCut } from './undoCut.ts';

type Episode = Pick<
  Handlers<typeof podcastCutBridge>,
  'podcast:episode' | 'podcast:estimate' | 'podcast:lastSettings' | 'podcast:undo'
>;

/**
 * One file for the whole app and not one per project, which is how the settings of one project
 * reach the next.
 */
const lastSettingsFile = (host: Host) => join(host.paths.data, 'podcast-last-settings.json');

/** What this project was made with is offered to the next one. Nobody waits for it. */
export function keepLastSettings(host: Host, project: Folder): void {
  saveLastSettings(lastSettingsFile(host), project).catch((failure: unknown) => noteError(failure, 'lastSettings'));
}

export function buildEpisodeHandlers(host: Host): Episode {
  const podcast = podcastOf(host);
  const episodes = episodesOf(host);
  const { check } = projectsOf(host).open;
  const { histories } = studioOf(host);

  /** The step that has written the cut which the project has now. */
  async function madeBy(project: Folder): Promise<string | undefined> {
    const steps = (await histories.historyOrNone(project))?.list() ?? [];
    const writesPlan = ({ files }: HistoryStep) => files.some(({ path }) => path === records.plan);
    // Steps that were undone, and steps that are themselves an undo, don't count. With a cut A, a
    // later cut B that was undone and then a change of captions that leaves the plan alone, the
    // answer is A.
    const last = steps.findLast((step) => !step.undone && step.undoes === undefined && writesPlan(step));
    return last?.id;
  }

  podcast.addFields(async (project) => {
    const [episode, notes] = await Promise.all([readEpisode(project), readShowNotes(project)]);
    // The history is searched only when there is an episode. Without a matching step the episode
    // is still reported, just with no `undo`.
    const undo = episode && (await madeBy(project));
    return { ...(episode && { episode: { ...episode, ...(undo && { undo }) } }), ...(notes && { notes }) };
  });

  return {
    async 'podcast:episode'(_event, path, settings) {
      const project = await check(path);
      let why: unknown;
      // `answered` makes an answer out of a failure, and the error's class is lost to the code
      // below. So the error is kept in `why` on its way through and thrown on.
      const made: EpisodeMade = await answered('podcastEpisode', async () =>
        episodes.make(project, settings).catch((failure: unknown) => {
          why = failure;
          throw failure;
        }),
      );
      // A cut that failed or was stopped leaves the last settings as they were.
      if (made.ok) keepLastSettings(host, project);
      if ((why as Error | undefined)?.name === 'AbortError')
        return { ok: false, error: 'The podcast edit was stopped.', code: 'stopped' };
      // Keeps the answer as it is and adds what the words still need. A refusal that names no need
      // falls through to the plain answer at the end.
      if (why instanceof WordsRefusal && why.need) return { ...made, need: why.need } as EpisodeMade;
      if (why instanceof PlanRefused) return { ok: false, error: why.message, missing: [...why.problems] };
      if (why instanceof VoicesRefusal) return { ok: false, error: why.message, code: 'voices', voices: true };
      return made;
    },

    async 'podcast:estimate'(_event, path, { silence = '', fillers }) {
      const project = await check(path);
      const cameras = await readCameraRecord(project);
      // Without cameras or without words there is nothing to estimate from, and the answer is
      // null, not an error.
      const said = cameras && (await readSessionWords(project, cameras));
      if (!said) return null;
      const { duration } = cameras.analysis.session;
      // Only silence and fillers come from the person; the rest is fixed for the estimate. A
      // silence that isn't known, such as the empty default, counts as `faster`.
      const settings = {
        ...({ style: 'speaker-cuts', noise: 'keep', production: 'keep' } as const),
        silence: silenceSettingOf(silence) ? silence : 'faster',
        fillers: fillerSettingOf(fillers),
      };
      const { seconds, toCut } = await episodeThreadOf(host).ask('estimate', { words: said.words, settings, duration });
      return { from: duration, seconds, ...toCut };
    },

    async 'podcast:lastSettings'() {
      if (flagNow('desktop-podcast') !== true) return null;
      const last = await readLastSettings(lastSettingsFile(host));
      const noiseRate = await cutWorkOf(host).noiseRate();
      // The rate is added only when one is known. With no last settings the answer stays null,
      // even if a rate has been kept.
      if (!last || flagNow('desktop-podcast-noise') === true)
        return last && { ...last, ...(noiseRate && { noiseRate }) };
      // While the flag is off no cleaning is begun after a cut, so the old choice of noise is not
      // offered either.
      const { noise: _, ...others } = last;
      return others;
    },

    'podcast:undo': async (_event, path, entryId, options) => undoCut(host, await check(path), entryId, options),
  };
}
