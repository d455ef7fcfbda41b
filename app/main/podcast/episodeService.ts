/*
 * Turns a lined-up recording into an episode within one run. `make` settles the settings, gets the
 * words and who says them, gathers sounds, pauses and laughs, has the cut planned, checks the plan
 * and dresses the page with captions. Then the registered followers may change the cut, and page,
 * plan and record are written as one step, after which blending and cleaning begin behind it.
 * `redress` uses the same `dress` for a page that already exists and returns the files without
 * writing them.
 */
import { withPages } from '@vantora/words/captions/captionsBySeat.ts';
import { readGrades } from '@vantora/podcast/colour/laneGrades.ts';
import { captionFilesIn, leftoverCaptions } from '@vantora/podcast/episode/captionFiles.ts';
import { type MadeEpisode, makeEpisode } from '@vantora/podcast/episode/makeEpisode.ts';
import { filmPrint, readPlan, readRows, recordText } from '@vantora/podcast/episode/readEpisode.ts';
import { episodeFaces } from '@vantora/podcast/framing/episodeFaces.ts';
import { seatCameras } from '@vantora/podcast/framing/madeWide.ts';
import { captionLooks } from '@vantora/podcast/people/captionLooks.ts';
import { overlapsInWords } from '@vantora/podcast/people/seatsOfTurns.ts';
import { checkEpisodeSettings, checkPlan, PlanRefused } from '@vantora/podcast/plan/checkPlan.ts';
import { fillerSettingOf } from '@vantora/podcast/plan/planCuts.ts';
import { cutPlanSentence } from '@vantora/podcast/plan/planSummary.ts';
import { cameraCopy, records, soundCopy } from '@vantora/podcast/projectPaths.ts';
import { readCameraRecord } from '@vantora/podcast/session/cameraRecord.ts';
import { sessionLaughs } from '@vantora/podcast/sound/sessionLaughs.ts';
import { quietGaps } from '@vantora/podcast/words/quietGaps.ts';
import type { EpisodeMade } from '@vantora/studio-contracts/bridge/areas/podcast/cut.ts';
import { usualSettings } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import { usualStyle } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import type { EpisodeSettings } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { randomUUID } from 'node:crypto';
import { footageOf } from '../footage/footageService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { captionPartsOf } from '../words/captionService.ts';
import { wordEditsOf } from '../words/wordEditService.ts';
import { wordThreadOf } from '../words/wordThreadService.ts';
import { cutWorkOf } from './cutWorkService.ts';
import { episodeThreadOf } from './episodeThreadService.ts';
import { podcastOf, type FilesOfStep } from './podcastService.ts';
import { sessionWordsOf } from './sessionWordsService.ts';

const noSpeech = 'No speech was found in this recording, so there is nothing to cut. Your footage is untouched.';
const noCameras = 'This project has no podcast cameras yet. Line up a recording first.';

/**
 * How often `redress` begins again when the page changes while it works.
 */
const mostTries = 3;

/** The voices must be given to people first. */
export class VoicesRefusal extends Refusal {}

/** A cut that is about to be written, with all its files. */
interface NewCut extends MadeEpisode {
  /**
   * Path to new text, where null means that the file goes. Followers change this object in place.
   */
  files: FilesOfStep;
}
/** What else changes in the same step, such as clips that follow their words. It may change the page of the cut. */
type Follow = (project: Folder, cut: NewCut) => Promise<void>;
/** Makes episodes out of recordings that are lined up. */
export const episodesOf = oncePerApp((host: Host) => {
  const podcast = podcastOf(host);
  const words = sessionWordsOf(host);
  const captions = captionPartsOf(host);
  const { ask } = wordThreadOf(host);
  // Run in the order in which they were added, for each new cut. There is no way to take one out
  // again.
  const follows: Follow[] = [];

  async function settingsFor(project: Folder, asked: Partial<EpisodeSettings>): Promise<EpisodeSettings> {
    checkEpisodeSettings(asked);
    // A new cut starts from the settings of the last plan, and from the usual ones when there is
    // none.
    const { style, silence, fillers, noise, production } = (await readPlan(project)) ?? {
      style: usualStyle,
      ...usualSettings,
    };
    // A key that is present but undefined would otherwise wipe out the value from the plan. With
    // `muted` pauses aside: asked for `{ silence: undefined, fillers: 'mute' }` over a plan with
    // silence `faster`, the result keeps `faster` and takes `mute`.
    const given = Object.fromEntries(Object.entries(asked).filter(([, value]) => value !== undefined));
    const settings = { style, silence, fillers, noise, production, ...given };
    // Done after the merge, so a fillers value from an older plan goes through it as well as one
    // just asked for.
    return { ...settings, fillers: fillerSettingOf(settings.fillers) };
  }

  /** The words of the episode in the picture, for each speaker in their own look. `isNew`: the page shows none yet. */
  async function dress(
    project: Folder,
    { labels }: CameraRecord,
    { html, rows: { rows, words: played }, isNew }: Pick<MadeEpisode, 'html' | 'rows'> & { isNew: boolean },
  ): Promise<FilesOfStep> {
    const { captions: before, others } = await captionFilesIn(project);
    const files: FilesOfStep = {};
    // Each kept piece has a row of its own, so one sound comes many times; it needs its captions
    // only once.
    const sounds = new Set(rows.flatMap(({ kind, src }) => (kind === 'audio' ? [src] : [])));
    let page = html;
    for (const src of sounds) {
      const said = await captions.saidIn(project, src);
      if (!said) continue;
      // Page and files so far go in again, so the captions of a second sound are added to those of
      // the first. Later spreads win, so a file just written replaces its older text. A new page
      // shows no captions yet, and the old caption files are kept from it.
      const texts = { html: page, files: { ...others, ...(!isNew && before), ...withoutGone(files) } };
      const dressed = await ask('caption', {
        ...{ texts, said: { ...said, src } },
        looks: await withPages(captionLooks(labels, played), captions.styles.style),
      });
      page = dressed.html;
      Object.assign(files, dressed.files);
    }
    // Caption files from before that the finished page has no use for are marked to go, in the
    // same step that writes the page.
    for (const path of leftoverCaptions(Object.keys(before), { html: page, files, others })) files[path] = null;
    return { ...files, [FILM_PAGE]: page };
  }

  /** The same for the page as it is now, whatever else somebody has changed in it. */
  async function redress(project: Folder, cameras: CameraRecord): Promise<FilesOfStep> {
    // A project without an episode has nothing to dress, and the caller gets no files.
    const rows = await readRows(project);
    if (!rows) return {};
    const readPage = async () => String((await unlessMissing(readInside(project, FILM_PAGE))) ?? '');
    // No lock is held on the page. It is read, dressed and read again, and the result counts only
    // if both readings are the same; otherwise it would write over somebody's change.
    for (let tries = 0; tries < mostTries; tries += 1) {
      const html = await readPage();
      if (!html) return {};
      const files = await dress(project, cameras, { html, rows, isNew: false });
      // Other programs write the page without asking anybody.
      if ((await readPage()) !== html) continue;
      // The print no longer fits, so somebody has edited the page. The record is left alone, and
      // the page goes on counting as edited.
      if (filmPrint(html) !== rows.film) return files;
      // The page was still the app's own, so its print moves on with the new captions. Without
      // this the next status would take them for an edit by hand.
      return { ...files, [records.episode]: recordText({ ...rows, film: filmPrint(files[FILM_PAGE]!) }) };
    }
    throw new Refusal('The film is being changed by another program. Try again when that has ended.');
  }

  async function make(project: Folder, asked: Partial<EpisodeSettings>): Promise<EpisodeMade> {
    // Settled before the run opens, so settings that are refused never start one.
    const settings = await settingsFor(project, asked);
    return podcast.inRun(project, 'episode', async ({ commit, report, signal }) => {
      const cameras = await readCameraRecord(project);
      if (!cameras) throw new Refusal(noCameras);
      const said = await words.ready(project, cameras, { report, signal });
      if (said.words.length === 0) throw new Refusal(noSpeech);
      report({ step: 'cut', done: 0, total: 1 });

      const srcOf = (kind: 'video' | 'audio', rel: string) => (kind === 'video' ? cameraCopy : soundCopy)(cameras, rel);
      const { asksWhose, seating, turns, words: seated } = await words.whoSays(project, cameras, said, signal);
      // Comes before the sounds are measured and the faces looked for, so the person is asked
      // before the long work. The handler knows this class and marks its answer with `voices`.
      if (asksWhose) throw new VoicesRefusal('Say whose voice is whose first: every camera has the same sound.');
      await words.share(project, cameras, { ...said, words: [...seated] });
      const sounds = await soundsOf(project, cameras, srcOf);
      const gaps = [];
      for (const { rel, start } of sounds) {
        // Pauses only help the cut: a sound whose levels can't be read adds none, and the episode
        // is still made.
        const quiet = await quietGaps(project, srcOf('audio', rel), wordEditsOf(host).levelsOf).catch(() => []);
        // Gaps are measured from the start of their own file and moved to the time of the session.
        // Quiet from 10 to 12 in a sound that starts at 3 becomes 13 to 15.
        gaps.push(...quiet.map((gap) => ({ start: gap.start + start, end: gap.end + start })));
      }
      const laughs = await sessionLaughs(project, cameras, said, signal).catch((failure: unknown) => {
        // A stop also arrives here as a failure. It has to be thrown on, or the run would continue
        // as if there were merely no laughs.
        signal.throwIfAborted();
        noteError(failure, 'sessionLaughs');
        return [];
      });
      const { cameras: grades } = await readGrades(project);
      const wide = cameras.labels?.wide ?? null;
      // The gaps were gathered sound by sound, so with several recorders they are out of order
      // until they are sorted here.
      const made = await makeEpisode(
        {
          ...{ cameras, settings, sounds, srcOf, grades, words: seated },
          title: (await projectsOf(host).recents.find(project))?.name ?? 'Episode',
          ...{ turns, seating },
          ...{ overlaps: overlapsInWords(seated), laughs, gaps: gaps.toSorted((a, b) => a.start - b.start) },
          // Handed over as a function because the search needs the order of clips, which is
          // settled only inside `makeEpisode`.
          faces: (order) =>
            episodeFaces({
              ...{ ...order, project, wide, signal, onProgress: report },
              seats: seatCameras(cameras.labels, order.clips),
              lookAt: footageOf(host).lookAt,
              pathOf: (rel) => `${project}/${srcOf('video', rel)}`,
              sizes: new Map(cameras.analysis.cameras.map(({ name, size }) => [name, size])),
            }),
        },
        episodeThreadOf(host).ask,
      );
      // The person may have stopped the run while the other thread was planning.
      signal.throwIfAborted();
      // The plan may name only cameras of this recording and is held against its length. Problems
      // end the run before any page or record of the cut is written.
      const checked = checkPlan(made.plan, {
        duration: made.plan.recording,
        cameras: cameras.analysis.cameras.map(({ name }) => name),
      });
      if (!checked.ok) throw new PlanRefused(checked.problems);
      const cut: NewCut = { ...made, files: await dress(project, cameras, { ...made, isNew: true }) };
      // One after another, as each may change the page that the next one works on.
      for (const follow of follows) await follow(project, cut);
      // Read only after the followers. The print below must be that of the final page, or the new
      // episode would count as edited at once.
      const page = cut.files[FILM_PAGE]!;
      const sentence = cutPlanSentence(made.plan, 'Episode');
      commit();
      // What goes on behind the episode joins its step: one undo takes back both.
      const step = { label: sentence, coalesceKey: `episode ${randomUUID()}`, coalesceMs: null };
      // Page, plan and record belong together, so they go into one step and are taken back
      // together.
      const entryId = await podcast.writeStep(project, step, {
        ...cut.files,
        [records.plan]: recordText(cut.plan),
        [records.episode]: recordText({ ...cut.rows, film: filmPrint(page) }),
      });
      // Has to come after the write: it reads the new record to remember which cut it works for.
      // It gets the very same `step`, so that its own writes can join.
      await cutWorkOf(host).follow(project, entryId, { step, clean: settings.noise === 'clean' });
      const { note } = cut.plan;
      return {
        ok: true,
        entryId: entryId ?? '',
        summary: sentence,
        blending: true,
        ...(note !== undefined && { note }),
      };
    });
  }

  /** The recorder's files as the project plays them. */
  async function soundsOf(
    project: Folder,
    { analysis: { session } }: CameraRecord,
    srcOf: (kind: 'audio', rel: string) => ProjectPath,
  ) {
    const { media } = studioOf(host);
    return Promise.all(
      session.audio.map(async ({ rel, start }) => {
        const facts = await media.factsOf(project, srcOf('audio', rel));
        if (!facts) throw new Refusal(`The project's copy of ${rel} is gone. Line up the recording again.`);
        // A sound may run on past the session. One of 100 seconds that starts at 5 in a session of
        // 90 counts for 85, and so does one whose length isn't known.
        return { rel, start, duration: Math.min(facts.seconds ?? Infinity, session.duration - start) };
      }),
    );
  }

  return {
    make,
    redress,
    /** For what changes with a new cut, in one step with it. */
    follow: (work: Follow) => void follows.push(work),
  };
});

/**
 * For readers that want texts only: files marked to go have none, so they are left out.
 */
const withoutGone = (files: FilesOfStep): Record<ProjectPath, string> =>
  Object.fromEntries(Object.entries(files).filter((entry): entry is [string, string] => entry[1] !== null));
