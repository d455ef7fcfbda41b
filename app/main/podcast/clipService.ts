/*
 * Plans, makes and trims the clips of an episode, and turns a clip into a version of the project.
 * The work on clips is done by createClipWork, which gets the app's models, footage, captions and
 * ways of writing from here. The shared state is a map with one controller for each project being
 * planned, through which a plan is refused a second time or cancelled. A version is built in a
 * fixed order: the version, the clip's files in it, its mark, and then the news of it.
 */
import { factsOf } from '@vantora/agents/engines.ts';
import type { AskModel } from '@vantora/podcast/clips/askForClips.ts';
import { clipPoster } from '@vantora/podcast/clips/clipPoster.ts';
import { wordsIn } from '@vantora/podcast/clips/clipRows.ts';
import { clipPageOf } from '@vantora/podcast/clips/clipsRecord.ts';
import { type ClipLook, createClipWork } from '@vantora/podcast/clips/clipWork.ts';
import { filmPrint, recordText } from '@vantora/podcast/episode/readEpisode.ts';
import { createTitleFonts } from '@vantora/podcast/graphics/titleFonts.ts';
import { clipPagesFolder, records } from '@vantora/podcast/projectPaths.ts';
import { readCameraRecord } from '@vantora/podcast/session/cameraRecord.ts';
import { sessionLaughs } from '@vantora/podcast/sound/sessionLaughs.ts';
import { readSessionWords } from '@vantora/podcast/words/sessionWords.ts';
import { readVersionMark, writeVersionMark } from '@vantora/podcast/versions/versionsFile.ts';
import { askEngineOnce } from '@vantora/runs/appWork.ts';
import { askClaude } from '@vantora/runs/requests/fitScript.ts';
import { clipTitleStyles } from '@vantora/studio-contracts/podcast/clipTitles.data.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { isRefusal, Refusal } from '@vantora/studio-contracts/refusal.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { removeInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { agentsOf } from '../agents/agentService.ts';
import { footageOf } from '../footage/footageService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { runsOf } from '../runs/runService.ts';
import { studioOf } from '../studio/studioService.ts';
import { captionPartsOf } from '../words/captionService.ts';
import { cutWorkOf } from './cutWorkService.ts';
import { podcastOf } from './podcastService.ts';
import { versionsOf } from './versionService.ts';

/**
 * Limits one question to a model, both through the signal and as the engine's own time limit.
 */
const askMs = 120_000;
/** What a clip that stands alone does not take along: it is about the whole episode. */
const ofEpisode = [records.clips, records.notes, records.chapters, records.graphics, records.hardCuts];
/**
 * Told to whoever asks for a second plan, and handed to the hold on the project's runs.
 */
const planningNow = 'Clips are being planned for this project. Wait for them, or stop the planning first.';

/** Short upright films out of an episode. */
export const clipsOf = oncePerApp((host: Host) => {
  const podcast = podcastOf(host);
  const versions = versionsOf(host);
  const { histories } = studioOf(host);
  const planning = new Map<Folder, AbortController>();

  /** Only an agent of which the page has said where the words go. */
  const ask =
    (project: Folder): AskModel =>
    async (question, stop) => {
      const agents = agentsOf(host);
      const signal = AbortSignal.any([stop, timeLimit(askMs)]);
      // The engine picked in this project goes first, and the app's general choice stands in when
      // there is none. Claude is asked through the fast agents, another bundled engine through the
      // table of runs; in other cases the question is not sent.
      const engine = (await agents.choice.pickIn(project)) ?? (await agents.choice.read()).engine;
      if (engine === 'claude') return askClaude(agents.fast.start)({ ...question, effort: 'low', signal });
      if (!engine || !factsOf(engine)?.bundled) return '';
      const how = { engine, project, signal, system: question.system, effort: 'low', timeoutMs: askMs };
      return askEngineOnce(runsOf(host).table, question.question, how);
    };

  const work = createClipWork({
    ask,
    lookAt: footageOf(host).lookAt,
    styleOf: (id, colors) => captionPartsOf(host).styles.style(id, colors),
    titleFont: createTitleFonts(host.paths.resources),
    // Read at each call. A file that cannot be read gives null, so the clip work has to do without
    // it instead of failing here.
    reelCamera: () => readFile(join(host.paths.resources, 'clip-camera/reel-camera.js'), 'utf8').catch(() => null),
    write: (project, label, files) => podcast.writeStep(project, { label }, files),
    // Names all the paths to the history before it touches them. A text of null means that the
    // file is to go.
    async amend(project, files) {
      await histories.amend(project, Object.keys(files), async () => {
        for (const [path, text] of Object.entries(files))
          await (text === null ? removeInside(project, path) : writeInside(project, path, text));
      });
    },
    // Gives the ids of clips that have a version: { v2: 'clip-1' } becomes ['clip-1']. Unreadable
    // clips are refused, so they are not mistaken for a project that has none.
    async versioned(project) {
      const view = await versions.view(project);
      if (view === null || view.implicit) return [];
      if (!view.clips) throw new Refusal('The versions could not be read, so no clip was made.');
      return Object.values(view.clips);
    },
    // Laughs are looked for only when there are both cameras and words; without either the list is
    // empty.
    async laughs(project, signal) {
      const cameras = await readCameraRecord(project);
      const said = cameras && (await readSessionWords(project, cameras));
      return said ? sessionLaughs(project, cameras, said, signal) : [];
    },
  });

  /** A version of the project that holds one clip and nothing else. */
  async function makeVersion(project: Folder, asked: unknown, look: ClipLook & { seed?: unknown[] | undefined }) {
    // Done before the version is made, so a clip that cannot stand alone leaves nothing to
    // discard.
    const { clip, episode, files, rows: shown } = await work.alone(project, asked, look);
    const { end, id, start, title } = clip;
    const made = await versions.make(project, look.seed ?? [], { name: title, background: true });
    try {
      // Takes the clip's page out of the files, for it is written as the version's film page
      // below; the others keep their paths.
      const { [clipPageOf(id)]: html = '', ...captions } = files;
      const duration = end - start;
      const { cameras: _cameras, grades: _grades, plan, rows } = episode;
      // The clip gets a clock of its own that begins at zero. One from 40 to 65 in the episode has
      // a duration of 25 and one kept span, from 0 to 25.
      const own = {
        ...{ schema: 1 as const, rows: shown, words: wordsIn(rows.words, clip), duration, shift: 0 },
        ...{ keep: [{ start: 0, end: duration }], film: filmPrint(html) },
      };
      // The episode's other settings stay. Its cuts, mutes and shots go, and the recording is as
      // long as the clip, so the plan agrees with the record above.
      const alone = { ...plan, keep: own.keep, cuts: [], mutes: [], shots: [], recording: duration };
      const written = {
        ...captions,
        [records.episode]: recordText(own),
        [records.plan]: recordText(alone),
        [FILM_PAGE]: html,
      };
      await histories.amend(made.path, [...Object.keys(written), ...ofEpisode], async () => {
        // Scenes of the episode go, unless somebody has put one into the clip.
        const scenes = html.includes('compositions/') ? [] : ['compositions'];
        // Clearing comes before writing; the other way round, a new file inside one of these
        // folders would be removed again.
        for (const leftover of [clipPagesFolder, ...scenes, ...ofEpisode]) await removeInside(made.path, leftover);
        for (const [path, text] of Object.entries(written)) await writeInside(made.path, path, text);
      });
      // Read back to keep what the mark already says and only add the clip. The version has just
      // been made, so a mark is expected here.
      const mark = (await readVersionMark(made.path))!;
      await writeVersionMark(made.path, { ...mark, clip: { id, title, start, end } });
    } catch (failure) {
      noteError(failure, 'podcast-clip-version');
      // A discard that fails is only noted, so that the caller still hears why the clip itself
      // could not be made.
      await versions.discard(project, made.id).catch((left: unknown) => noteError(left, 'podcast-clip-version'));
      throw isRefusal(failure) ? failure : new Refusal('The clip could not be made. Try again.', { cause: failure });
    }
    // Outside the try on purpose of order: the version is complete here, and a failure in telling
    // of it does not discard it.
    await versions.tell(project);
    return { path: made.path, id: made.id };
  }

  return {
    list: work.list,
    poster: clipPoster,

    /** Waits for the blending first: while that goes on, the person can still change the episode. */
    async plan(project: Folder) {
      // The code travels with the refusal into the page's answer, through answered.
      if (planning.has(project)) throw Object.assign(new Refusal(planningNow), { code: 'planning' });
      const stop = new AbortController();
      // Nothing is awaited between the test above and this line, so two calls cannot both get past
      // it.
      planning.set(project, stop);
      // Does nothing until the hold is taken, so the finally can call it even when the wait was
      // stopped.
      let release = () => {};
      try {
        // The wait for the blending takes no signal, so a stop is raced against it. Stopping ends
        // the wait and not the blending.
        await Promise.race([cutWorkOf(host).blended(project), stopped(stop.signal)]);
        release = podcast.runs.hold(project, planningNow);
        return await work.plan(project, stop.signal);
      } finally {
        release();
        planning.delete(project);
      }
    },
    // Without a running plan this does nothing. The entry is removed by the plan itself once it
    // has ended.
    cancelPlan: (project: Folder) => planning.get(project)?.abort(),

    // The type takes the project off the parameters of the inner make and passes the rest through.
    // A refusal by assertIdle is thrown directly, not as a rejected promise, because this method
    // is not async.
    make(project: Folder, ...how: Parameters<typeof work.make> extends [Folder, ...infer Rest] ? Rest : never) {
      podcast.runs.assertIdle(project);
      return work.make(project, ...how);
    },
    trim(project: Folder, ...how: Parameters<typeof work.trim> extends [Folder, ...infer Rest] ? Rest : never) {
      podcast.runs.assertIdle(project);
      return work.trim(project, ...how);
    },

    // Wraps the making to report how it ended and how long it took. The finally covers all three
    // results, and the caller still gets the failure itself.
    async version(project: Folder, asked: unknown, look: ClipLook & { seed?: unknown[] | undefined } = {}) {
      const began = performance.now();
      let result = 'ok';
      try {
        return await makeVersion(project, asked, look);
      } catch (failure) {
        result = isRefusal(failure) ? 'refused' : 'failed';
        throw failure;
      } finally {
        // Looks at own keys only, so an inherited name such as 'toString' is no style. An unknown
        // name is reported as 'plain' and not passed on.
        const isKnown = look.titleStyle !== undefined && Object.hasOwn(clipTitleStyles, look.titleStyle);
        track('desktop_footage_clip_made', {
          ...{ result, seconds: Math.round((performance.now() - began) / 1000) },
          title_style: isKnown ? look.titleStyle : 'plain',
          caption_style: typeof look.captions?.style === 'string' ? look.captions.style : 'episode',
        });
      }
    },
  };
});

/**
 * Never fulfils, and fails with the signal's reason. An abort without a reason gives an
 * AbortError, which answered tells the page as stopped. It hears only an abort still to come, so
 * it has to be called while the signal is open.
 */
const stopped = (signal: AbortSignal) =>
  new Promise<never>((_settle, fail) => {
    signal.addEventListener('abort', () => fail(signal.reason as Error), { once: true });
  });
