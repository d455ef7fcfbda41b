/*
 * Brings the recordings of one job into a project, in the order that intakeSteps gives. All steps
 * share one IntakeRecord: beginOrResume reads or begins it, the steps put their results in it, and
 * takeIn writes it to the project after a finished or failed step. The analysis has to come first,
 * since the working copies, the labels and the final record are all derived from it. Large copies
 * are made in a scratch folder and then placed by the host. Once the final record is written, the
 * intake record is removed.
 */
import type { PodcastProgress } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type {
  CameraLabels,
  CameraRecord,
  SessionAnalysis,
} from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject, removeInside } from '@vantora/system/files/insideProject.ts';
import { diskRefusal } from '@vantora/system/files/diskRefusal.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readdir, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import type { AnalysisJob } from '../lineUp/analyzeSession.ts';
import { mediaFolder, proxiesFolder, records } from '../projectPaths.ts';
import { readCameraRecord } from './cameraRecord.ts';
import { type IntakeRecord, type IntakeStep, intakeSteps, readIntake, writeIntake } from './intakeRecord.ts';
import { assertRoom, isMade, makeWorkingCopy, workingCopiesOf } from './workingCopies.ts';

type Report = (progress: PodcastProgress) => void;

export interface IntakeHost {
  analyze: (
    job: AnalysisJob,
    signal: AbortSignal,
    onProgress: (done: number, total: number) => void,
  ) => Promise<SessionAnalysis>;
  /** Guesses whom each camera shows; nothing where it can't. */
  label: (record: CameraRecord, signal: AbortSignal, report: Report) => Promise<CameraLabels | undefined>;
  /** Keeps in mind where the recordings are. */
  remember: (paths: string[]) => Promise<void>;
  /** Gives a file that was made elsewhere on the disk its place in the project; that is no step of the history. */
  place: (path: ProjectPath, made: string) => Promise<unknown>;
  /** One step: the record is written, and these files go. */
  write: (record: CameraRecord, gone: ProjectPath[]) => Promise<void>;
}

interface Run {
  signal: AbortSignal;
  report: Report;
}

/**
 * Copies grow here and get their place only when whole, so a half-made file doesn't stand where
 * isMade would find it.
 */
const making = '.vantora/podcast/making';

/**
 * Takes a recording session in, step by step. Each finished step is kept: after a stop, a failure or the app's end, the
 * next call for the same recordings goes on behind it. A failure is kept too, and not thrown.
 */
export async function takeIn(project: Folder, job: AnalysisJob, host: IntakeHost, run: Run): Promise<void> {
  const intake = await beginOrResume(project, job);
  const { signal } = run;
  // Each entry returns the state to keep for its step. A failure is told by throwing, which the
  // loop below turns into 'failed'.
  const work: Record<IntakeStep, () => Promise<'done' | 'skipped'>> = {
    async analyze() {
      intake.analysis = await host.analyze(job, signal, (done, total) => run.report({ step: 'analyze', done, total }));
      return 'done';
    },
    async proxies() {
      await makeCopies(project, intake, host, run);
      return 'done';
    },
    async labels() {
      const labels = await host.label(recordOf(intake), signal, run.report);
      // If a stop made the host return nothing, this throws. Otherwise the step would be kept as
      // 'skipped', and later calls pass over those.
      signal.throwIfAborted();
      if (labels) intake.labels = labels;
      return labels ? 'done' : 'skipped';
    },
    async write() {
      run.report({ step: 'write', done: 0, total: 1 });
      const copies = workingCopiesOf(recordOf(intake));
      // Whatever lies in the two copy folders and isn't played by the new record is handed over
      // together with it, so that both change in one step.
      await host.write(recordOf(intake), await copiesBut(project, new Set(copies.map(({ path }) => path))));
      return 'done';
    },
  };
  for (const step of intakeSteps) {
    if (intake.steps[step] === 'done' || intake.steps[step] === 'skipped') continue;
    try {
      signal.throwIfAborted();
      intake.steps[step] = await work[step]();
      // The originals are known only from the analysis. If this call fails, the step just marked
      // 'done' becomes 'failed' in the catch below, and the analysis runs again next time.
      if (step === 'analyze') await host.remember(originalsOf(intake));
    } catch (failure) {
      // A stop leaves the step as it was: the next call begins with it.
      if (signal.aborted) return;
      // The later steps are not tried after a failure. The next call for the same job turns this
      // state back into 'pending'.
      intake.steps[step] = 'failed';
      intake.error = sentenceOf(failure);
      await writeIntake(project, intake);
      return;
    }
    // After the last step there is nothing to resume, so the next call begins anew even for the
    // same folder.
    if (step === 'write') await removeInside(project, records.intake);
    else await writeIntake(project, intake);
  }
}

/**
 * Call it only once the analysis is there, as the assertion doesn't check that. Without labels the
 * key is left out, not set to undefined.
 */
const recordOf = ({ analysis, folder, labels }: IntakeRecord): CameraRecord => ({
  ...{ schema: 1, folder, analysis: analysis! },
  ...(labels && { labels }),
});

/**
 * The files of cameras, mixes and microphones, as full paths. One recording can be in several of
 * these lists, hence the Set.
 */
const originalsOf = ({ analysis, folder }: IntakeRecord) => {
  const { cameras, mics, takes } = analysis!;
  const rels = [
    ...cameras.flatMap(({ runs }) => runs.flat().map(({ rel }) => rel)),
    ...[...takes.flatMap(({ mixes }) => mixes), ...mics].flat(),
  ];
  return [...new Set(rels)].map((rel) => join(folder, rel));
};

function sentenceOf(failure: unknown): string {
  const told = diskRefusal(failure);
  return told instanceof Error ? told.message : String(told);
}

/**
 * Returns the kept record if it belongs to the same folder and the same choice of files, and a new
 * one with all steps pending if not. Either is written before any work begins.
 */
async function beginOrResume(project: Folder, { folder, only }: AnalysisJob): Promise<IntakeRecord> {
  const kept = await readIntake(project);
  // A missing `only` counts as null on both sides. The comparison is one of JSON text, so the same
  // entries in another order make another job.
  const isSame = kept?.folder === folder && JSON.stringify(kept.only ?? null) === JSON.stringify(only ?? null);
  if (kept && isSame) {
    const steps = Object.fromEntries(
      intakeSteps.map((step) => [step, kept.steps[step] === 'failed' ? 'pending' : kept.steps[step]]),
    ) as IntakeRecord['steps'];
    // The old sentence about the failure goes, since its step is about to be tried again.
    const { error: _, ...rest } = kept;
    const resumed = { ...rest, steps };
    await writeIntake(project, resumed);
    return resumed;
  }
  // Copies of recordings that were never finished. Those that a film may play go with the step that replaces them.
  const cameras = await readCameraRecord(project);
  // With a camera record and no kept intake nothing is cleared here. With both, the copies that
  // the camera record plays are spared; without a camera record, all files in the two folders go.
  if (kept || !cameras) {
    const own = cameras ? workingCopiesOf(cameras).map(({ path }) => path) : [];
    for (const path of await copiesBut(project, new Set(own))) await removeInside(project, path);
  }
  const steps = Object.fromEntries(intakeSteps.map((step) => [step, 'pending'])) as IntakeRecord['steps'];
  const begun: IntakeRecord = { schema: 1, folder, steps, ...(only && { only }) };
  await writeIntake(project, begun);
  return begun;
}

/**
 * Lists what lies directly in the two copy folders, except for `kept`. A folder that doesn't exist
 * counts as empty. Paths are put together with "/", so that they equal those in the set.
 */
async function copiesBut(project: Folder, kept: ReadonlySet<ProjectPath>): Promise<ProjectPath[]> {
  const folders = [proxiesFolder, mediaFolder].map(async (folder) =>
    (await unlessMissing(readdir(join(project, folder)), [])).map((name) => `${folder}/${name}`),
  );
  return (await Promise.all(folders)).flat().filter((path) => !kept.has(path));
}

/**
 * Makes the copies that are missing or out of date, one after another. Each is placed before the
 * next begins, so a later call has only the rest to make.
 */
async function makeCopies(project: Folder, intake: IntakeRecord, host: IntakeHost, { report, signal }: Run) {
  const { folder } = intake;
  const copies = workingCopiesOf(recordOf(intake));
  // Links in the path of the folder itself are resolved first; only then is each recording checked
  // against it.
  const root = await realpath(folder);
  for (const { from } of copies)
    for (const rel of from)
      await insideProject(root, rel).catch(() => {
        throw new Refusal(
          `${rel} leads out of the folder with the recordings. Copy the file itself into it, then go on.`,
        );
      });
  const isReady = await Promise.all(copies.map((copy) => isMade(project, folder, copy)));
  const missing = copies.filter((_, at) => !isReady[at]);
  // Cleared before the room is measured, so that leftovers don't take up space the new copies
  // could use.
  await removeInside(project, making); // what a kill has left
  await assertRoom(project, folder, missing);

  // Seconds of one camera's files in a list. Copies of sound have no camera and add nothing.
  const secondsOf = (name: string, all: typeof copies) =>
    all.reduce((sum, { camera }) => sum + (camera?.name === name ? camera.file.duration : 0), 0);
  for (const [at, copy] of missing.entries()) {
    const { camera, path, rel } = copy;
    // Shares are by length, not by number of files. If a camera has files of 600 and 300 seconds,
    // and the second is half done, 300 - 150 seconds are left of 900, which gives 1 - 150 / 900,
    // or about 0.83. The floor of 1e-3 prevents a division by zero for files without length.
    const tell = (part = 0, frame?: string) => {
      const left = missing.slice(at);
      const shares = [...new Set(copies.flatMap((one) => one.camera?.name ?? []))].map((name) => {
        const now = camera?.name === name ? part * camera.file.duration : 0;
        return [name, 1 - (secondsOf(name, left) - now) / Math.max(1e-3, secondsOf(name, copies))];
      });
      report({
        ...{ step: 'proxies', done: copies.length - left.length, total: copies.length, label: rel, part },
        cameras: Object.fromEntries(shares) as Record<string, number>,
        ...(frame && { frame }),
        ...(camera && {
          working: camera.name,
          about: {
            ...{ seconds: camera.file.duration, fps: camera.fps },
            ...{ syncMs: camera.file.maxResidualMs, ppm: Math.round((camera.file.s - 1) * 1e6) },
          },
        }),
      });
    };
    // Reports before the work begins, so that the new copy is named at once and not only with its
    // first progress.
    tell();
    const made = join(project, making, path.slice(path.lastIndexOf('/') + 1));
    await makeWorkingCopy(copy, folder, made, { signal, onPart: ({ done, still }) => tell(done, still) });
    // A copy that ends just as a stop arrives is not placed.
    signal.throwIfAborted();
    await host.place(path, made);
  }
  await removeInside(project, making);
}
