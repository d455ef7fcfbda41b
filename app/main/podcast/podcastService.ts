import { AsyncLocalStorage } from 'node:async_hooks';
import { type PodcastRun, createPodcastRuns } from '@vantora/podcast/podcastRuns.ts';
import { records } from '@vantora/podcast/projectPaths.ts';
import { readCameraRecord } from '@vantora/podcast/session/cameraRecord.ts';
import { cameraRows } from '@vantora/podcast/session/cameraRows.ts';
import { firstStep, readIntake } from '@vantora/podcast/session/intakeRecord.ts';
import { readWorkflow } from '@vantora/podcast/session/projectWorkflow.ts';
import { micNames } from '@vantora/podcast/sound/micSets.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import type { PodcastDone, PodcastRunKind, PodcastStatus } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { withProjectLock } from '@vantora/studio-server/files/projectLock.ts';
import { writeTogether } from '@vantora/studio-server/files/writeTogether.ts';
import { contentVersion, missingVersion } from '@vantora/system/files/contentVersion.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';

/** Null: the file goes. */
export type FilesOfStep = Record<ProjectPath, string | null>;
/** What an owner knows of a project whose recording is lined up. Asked at each change, so it must be quick. */
type ReadFields = (project: Folder, cameras: CameraRecord) => Promise<Partial<PodcastDone>>;
type Work<Result> = (run: {
  signal: AbortSignal;
  report: (progress: NonNullable<PodcastRun['progress']>) => void;
  /** Right before the first file is written: from here on the run is not stopped. */
  commit: () => void;
}) => Promise<Result>;

/** What all work on a recording shares. */
export const podcastOf = oncePerApp((host: Host) => {
  const { emit } = host;
  const { writes } = studioOf(host);
  const runs = createPodcastRuns();
  const fields: ReadFields[] = [];
  const hearers: ((project: Folder, status: PodcastStatus) => void)[] = [];
  const stops: ((project: Folder) => unknown)[] = [];
  const turn = new AsyncLocalStorage<Pick<typeof writes, 'write'>>();
  const telling = new Map<string, { waits: boolean; last: Promise<void> }>();

  async function status(project: Folder): Promise<PodcastStatus> {
    const workflow = await readWorkflow(project);
    const run = runs.of(project);
    if (run) return { state: 'running', run: run.kind, progress: run.progress, ...workflow };
    const intake = await readIntake(project);
    if (intake && firstStep(intake, 'failed'))
      return { state: 'failed', folder: intake.folder, error: intake.error ?? '', ...workflow };
    if (intake && firstStep(intake, 'pending')) return { state: 'interrupted', folder: intake.folder, ...workflow };
    const cameras = await readCameraRecord(project);
    if (!cameras) return { state: 'none' };
    const known = await Promise.all(fields.map((read) => read(project, cameras)));
    const { analysis, folder, labels } = cameras;
    const names = micNames(analysis);
    const sound = { mics: names.length, micNames: names, reference: analysis.reference };
    const base = { folder, rows: cameraRows(cameras), ...sound, recording: analysis.session.duration };
    const { captionColors, captionPick, captionStyles, people } = labels ?? {};
    const captions = { captionColors, captionPick, captionStyles };
    return Object.assign({ state: 'done' as const, ...base, people, ...captions }, ...known, workflow);
  }

  async function announce(project: Folder): Promise<PodcastStatus> {
    const now = await status(project);
    emit('podcast:changed', { projectPath: project, status: now });
    for (const hear of hearers) hear(project, now);
    return now;
  }

  /** Tells pages how things stand, soon; however many call meanwhile, they are told once. */
  function tell(project: Folder): void {
    const key = pathKey(project);
    const queue = telling.get(key) ?? { waits: false, last: Promise.resolve() };
    if (queue.waits) return;
    telling.set(key, queue);
    queue.waits = true;
    const last = queue.last.then(async () => {
      queue.waits = false;
      await announce(project).catch((failure: unknown) => noteError(failure, 'podcastStatus'));
      if (queue.last === last) telling.delete(key);
    });
    queue.last = last;
  }

  async function versionOf(project: Folder, path: ProjectPath) {
    const text = await unlessMissing(readInside(project, path));
    return text ? contentVersion(text) : missingVersion;
  }

  /** All files or none, as one step of the history in the person's name; answers the step, or null for no change. */
  const writeStep = (project: Folder, step: StepInfo, files: FilesOfStep): Promise<string | null> =>
    withFileLock(project, async () => {
      const paths = Object.entries(files);
      const all = paths.map(async ([path, after]) => ({ path, after, version: await versionOf(project, path) }));
      const written = await (turn.getStore() ?? writes).write(project, step, await Promise.all(all));
      if (!written.ok) throw new Refusal(`${written.path} was changed by somebody else just now. Try again.`);
      return written.entryId;
    });

  return {
    runs,
    /** What is written meanwhile belongs to the turn of the agent that has asked for it. */
    inTurn: <Result>(work: () => Promise<Result>): Promise<Result> => turn.run(writesOfTurn, work),
    status,
    announce,
    tell,
    writeStep,
    /** Hears what pages are told. */
    onStatus: (hear: (project: Folder, status: PodcastStatus) => void) => void hearers.push(hear),
    /** An owner's part of what is known of a project; a later one goes over an earlier one. */
    addFields: (read: ReadFields) => void fields.push(read),

    /** The one way to work long on a project's recording: refused while something else does. */
    async inRun<Result>(project: Folder, kind: PodcastRunKind, work: Work<Result>): Promise<Result> {
      const run = runs.begin(project, kind);
      const rest = host.shell.desktop.keepAwake('Working on a recording');
      emit('podcast:changed', { projectPath: project, status: { state: 'running', run: kind, progress: null } });
      try {
        return await work({
          signal: run.signal,
          commit: run.commit,
          report(progress) {
            run.report(progress);
            tell(project);
          },
        });
      } finally {
        run.release();
        rest();
        tell(project);
      }
    },

    /** Work that goes on behind the others, such as blending, ends with them. */
    onCancel: (stop: (project: Folder) => unknown) => void stops.push(stop),
    async cancel(project: Folder): Promise<void> {
      runs.cancel(project);
      await Promise.all(stops.map((stop) => stop(project)));
    },

    /**
     * Changes who and what the cameras show, as one step in the person's name. `change` may throw a `Refusal`; `more` names
     * further files of the same step.
     */
    async changeCameras(
      project: Folder,
      step: string | StepInfo,
      change: (cameras: CameraRecord) => unknown,
      more: (cameras: CameraRecord) => FilesOfStep | Promise<FilesOfStep> = () => ({}),
      written: (entryId: string | null) => unknown = () => undefined,
    ): Promise<PodcastStatus> {
      runs.assertIdle(project);
      const entryId = await withFileLock(project, async () => {
        runs.assertIdle(project);
        const cameras = structuredClone(await readCameraRecord(project));
        if (!cameras) throw new Refusal('This project has no podcast cameras yet. Line up a recording first.');
        await change(cameras);
        const info = typeof step === 'string' ? { label: step } : step;
        return writeStep(project, info, { ...(await more(cameras)), [records.cameras]: jsonText(cameras) });
      });
      await written(entryId);
      return announce(project);
    },
  };
});

const writesOfTurn: Pick<ProjectWrites, 'write'> = {
  async write(project, _step, files) {
    const written = await withProjectLock(project, () => writeTogether(project, files));
    return written.ok ? { ...written, entryId: null } : written;
  },
};
