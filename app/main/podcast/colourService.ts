/*
 * Matches an episode's cameras, lays a look over them, sets one camera, and shows previews. The
 * fitting is put to a helper process, which is ended when the app quits. Matching fits and writes
 * within one run, whereas a look is fitted outside a run, so that several looks can wait for the
 * same fit, and enters a run only to write. That is why this service keeps its own map of stops,
 * which a cancel of the project goes through.
 */
import { lookPreview } from '@vantora/podcast/colour/lookPreview.ts';
import {
  type FitOptions,
  fitEpisode,
  type FittedGrades,
  gradeStills,
  noEpisode,
  previewGrade,
  type PreviewAsk,
} from '@vantora/podcast/colour/colorist.ts';
import type { CameraFit, GradeQuestion } from '@vantora/podcast/colour/grade.process.ts';
import {
  changedGrades,
  type GradeAsk,
  lanedCameras,
  readGrades,
  setLaneGrade,
  setLaneGrades,
  type WriteStep,
} from '@vantora/podcast/colour/laneGrades.ts';
import { createSharedFits } from '@vantora/podcast/colour/sharedFits.ts';
import type { Graded, GradeProgress } from '@vantora/studio-contracts/podcast/grade.ts';
import { gradeLookOf } from '@vantora/studio-contracts/podcast/gradeLooks.data.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { flagNow } from '@vantora/system/flags/flags.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { createAskedHelper } from '@vantora/system/process/askedHelper.ts';
import { builtModule } from '@vantora/system/process/builtModule.ts';
import { footageOf } from '../footage/footageService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { podcastOf } from './podcastService.ts';

const everyCamera = 'Color grade: every camera';

/** The colours of an episode: matched, looked at, and set. */
export const colourOf = oncePerApp((host: Host) => {
  const podcast = podcastOf(host);
  const { lookAt } = footageOf(host);
  const process = builtModule(import.meta.url, 'grade.process')!;
  const helper = createAskedHelper<GradeQuestion, CameraFit[]>(process, 'vantora-grade');
  host.quit.step('work', 'grade', helper.end);
  const joinFit = createSharedFits<FittedGrades>();
  // Keyed by the controller and not by the project, since several looks can be waiting in one
  // project. A cancel stops them all.
  const fitting = new Map<AbortController, Folder>();
  podcast.onCancel((project) => {
    for (const [stop, fitted] of fitting) if (fitted === project) stop.abort();
  });

  const toneIsOn = () => flagNow('desktop-podcast-tone-grade') === true;
  const fit: FitOptions['fit'] = (question, signal) => helper.ask(question, signal && { signal });
  const tell = (projectPath: Folder) => (progress: GradeProgress | null) =>
    host.emit('podcast:gradeProgress', { projectPath, progress });
  // Binds the project, so the code that sets the grades only has to give a label and files.
  const stepOf =
    (project: Folder): WriteStep =>
    (label, files) =>
      podcast.writeStep(project, { label }, files);

  async function gradedCameras(project: Folder): Promise<string[]> {
    const cameras = await lanedCameras(project);
    if (!cameras.length) throw new Refusal(noEpisode);
    return cameras;
  }

  return {
    /** Brings all cameras together. */
    grade: (project: Folder): Promise<Graded> =>
      podcast.inRun(project, 'podcast-grade', async ({ commit, signal }) => {
        // The flag is read once, so the fit and the count at the end go by the same answer even if
        // it changes meanwhile.
        const [onProgress, tone] = [tell(project), toneIsOn()];
        // Called only for its refusal, before the long fit begins.
        await gradedCameras(project);
        const { byCamera, cubes, grades } = await fitEpisode(project, { fit, lookAt, tone, onProgress, signal });
        const cameras = Object.keys(grades).length;
        onProgress({ step: 'set', done: cameras, total: cameras, camera: null });
        // The fit is over and nothing has been written yet. The look below keeps the same order:
        // fit, commit, write.
        commit();
        const written = { label: everyCamera, matches: grades, cubes };
        const entryId = cameras ? await setLaneGrades(project, grades, written, stepOf(project)) : null;
        // Counts the cameras that the fit left without a lut: of two cameras with one lut between
        // them, one is as shot. Without the tone flag the count is always 0.
        const asShot = tone ? Object.values(grades).filter(({ lut }) => !lut).length : 0;
        return { cameras, asShot, entryId, ...(byCamera.length && { byCamera }) };
      }),

    /** Gives all cameras one look, over what was fitted to each. */
    async gradeLook(project: Folder, id: string): Promise<Graded> {
      const look = gradeLookOf(id);
      if (!look) throw new Refusal('There is no such look.');
      // Only a test: the project is not held during the fit, and the run for writing is entered
      // later.
      podcast.runs.assertIdle(project);
      const [tone, cameras, known] = [toneIsOn(), await gradedCameras(project), (await readGrades(project)).matches];
      const stop = new AbortController();
      fitting.set(stop, project);
      try {
        // Fits under the signal that it is given, not under this call's own stop, because the fit
        // may be shared with another look.
        const begin = (signal: AbortSignal) =>
          fitEpisode(project, { fit, lookAt, tone, signal, onProgress: tell(project) });
        // All cameras need a stored match. With matches for one of two, the fit is done again for
        // both.
        const isKnown = cameras.every((camera) => known && Object.hasOwn(known, camera));
        const fitted = isKnown ? undefined : await joinFit(project, [tone, ...cameras], stop.signal, begin);
        const matches = fitted?.grades ?? known ?? {};
        // Gives each laned camera an entry, empty where nothing was matched, so that none is left
        // out of the look.
        const start = Object.fromEntries(cameras.map((camera) => [camera, matches[camera] ?? {}]));
        const isMatched = id === 'matched';
        // The look 'matched' sets the fits as they are. Another look replaces the grade: with the
        // tone flag it is laid on afterwards over an empty one, and without the flag it is the
        // grade itself.
        const { cubes, grades } = isMatched
          ? { grades: start, cubes: {} }
          : await changedGrades(project, start, tone ? {} : look.grade, {
              ...{ replace: true, tone, cubes: fitted?.cubes },
              ...(tone && { after: look.grade }),
            });
        // The step above takes no signal, so a stop during it is noticed here, before anything is
        // written.
        stop.signal.throwIfAborted();
        // Joins the cubes of the fit and of the look; under the same name the look's wins. Matches
        // are handed on only when a fit was made for this call.
        const written = {
          label: `Grade: ${look.label}`,
          cubes: { ...fitted?.cubes, ...cubes },
          matches: fitted?.grades,
        };
        // Two looks that have waited for one fit are written one after the other: the last one stays.
        const entryId = await withFileLock(project, () =>
          podcast.inRun(project, 'podcast-grade', async ({ commit }) => {
            commit();
            return setLaneGrades(project, grades, written, stepOf(project));
          }),
        );
        const asShot = isMatched && tone ? Object.values(grades).filter(({ lut }) => !lut).length : 0;
        const { byCamera } = fitted ?? {};
        return {
          look: id,
          cameras: cameras.length,
          asShot,
          entryId,
          ...(isMatched && byCamera?.length && { byCamera }),
        };
      } finally {
        // Also after a failure, so that the map holds only looks still being worked on.
        fitting.delete(stop);
      }
    },

    previewLook: (project: Folder, id: string) => lookPreview(project, id, { lookAt, tone: toneIsOn() }),

    // For agents
    gradeStills: (project: Folder, count: number) => {
      // The one flag decides both how the stills are graded and whether grades are suggested with
      // them.
      const tone = toneIsOn();
      return gradeStills(project, count, { fit, lookAt, tone, suggest: tone });
    },
    // The tone comes after the spread, so the flag wins over whatever the ask says.
    previewGrade: (project: Folder, camera: string, controls: unknown, ask: PreviewAsk) =>
      previewGrade(project, camera, controls, { ...ask, tone: toneIsOn() }),
    async setGrade(project: Folder, camera: string, controls: unknown, ask: GradeAsk) {
      podcast.runs.assertIdle(project);
      const { grades, passedOver } = await setLaneGrade(
        project,
        camera,
        controls,
        { ...ask, tone: toneIsOn() },
        stepOf(project),
      );
      // The cameras that were passed over are named only when there are some.
      return { grades, ...(passedOver.length && { noBase: passedOver }) };
    },
  };
});
