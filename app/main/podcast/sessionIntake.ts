/*
 * Takes a folder of recordings into a project, as one run that can be stopped and resumed. The
 * start refuses what cannot work, notes in the ledger which recordings belong to the project, and
 * lets takeIn do the steps; takeIn reaches the app through the host built here for analysis,
 * labels, copies and the camera record. Labels are guesses from faces and sound, and a failed
 * guess does not fail the intake. When the status says that all is done, those who registered for
 * it are told.
 */
import { findCameraSeats } from '@vantora/footage/faces/cameraSeats.ts';
import type { AnalysisJob } from '@vantora/podcast/lineUp/analyzeSession.ts';
import { cameraCopy, records } from '@vantora/podcast/projectPaths.ts';
import { labelCameras, seatsByEar } from '@vantora/podcast/session/labelCameras.ts';
import { markWorkflow } from '@vantora/podcast/session/projectWorkflow.ts';
import { listRecordings } from '@vantora/podcast/session/sessionFiles.ts';
import { type IntakeHost, takeIn } from '@vantora/podcast/session/takeIn.ts';
import { cameraSound } from '@vantora/podcast/sound/cameraSound.ts';
import { micSets } from '@vantora/podcast/sound/micSets.ts';
import { hopSeconds } from '@vantora/podcast/sound/soloPassage.ts';
import type { PodcastStatus } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import type { CameraRecord, SessionAnalysis, SessionPath } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { moveInside, removeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { createAskedHelper } from '@vantora/system/process/askedHelper.ts';
import { builtModule } from '@vantora/system/process/builtModule.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { footageOf } from '../footage/footageService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { studioOf } from '../studio/studioService.ts';
import { podcastOf } from './podcastService.ts';
import { sessionsOf } from './sessionService.ts';

export interface StartOptions {
  workflow?: PodcastStatus['workflow'];
  /** Goes on with the same recordings. */
  resume?: boolean;
  /** These files of the folder, and no others. */
  only?: string[];
}

/** A process that is told to stop has so long to end its own programs. */
const endsAfterMs = 2000;
/**
 * Serves only to tell how far the looking is: three cameras make a total of 24. It is not passed
 * to findCameraSeats, so a change in how often that looks must be followed here.
 */
const looksPerCamera = 8;

/** Brings recordings into a project: finds out what they are, lines them up, and makes small copies to work with. */
export const intakeOf = oncePerApp((host: Host) => {
  const podcast = podcastOf(host);
  const { ledger, speakerTurns } = sessionsOf(host);
  const { histories, writes } = studioOf(host);
  const { lookAt } = footageOf(host);
  // One helper process serves the whole app, and it is ended as a step of quitting.
  const analysis = createAskedHelper<AnalysisJob, SessionAnalysis>(
    builtModule(import.meta.url, 'analysis.process')!,
    'vantora-podcast-analysis',
    endsAfterMs,
  );
  host.quit.step('work', 'podcastAnalysis', analysis.end);
  const linedUp: ((project: Folder) => unknown)[] = [];

  /** Without faces or microphones the person is asked all the same, only without a guess. */
  async function label(project: Folder, cameras: CameraRecord, { report, signal }: Parameters<typeof takeIn>[3]) {
    const { analysis: found } = cameras;
    const copyOf = (rel: SessionPath) => join(project, cameraCopy(cameras, rel));
    // One file stands for each camera: its longest, over all its runs. Of 40, 1200 and 300 seconds
    // the one of 1200 is taken, and a camera without files is left out.
    const looked = found.cameras.flatMap(({ name, runs }) => {
      const [longest] = runs.flat().toSorted((a, b) => b.duration - a.duration);
      return longest ? [{ name, file: copyOf(longest.rel), duration: longest.duration }] : [];
    });
    let done = 0;
    // Being stopped is no failure of a guess: it is thrown on, so that the run ends. Anything else
    // is noted and gives undefined, and the labels are made without it.
    const unlessItFails = <Result>(work: Promise<Result>) =>
      work.catch((failure: unknown) => {
        signal.throwIfAborted();
        noteError(failure, 'labelCameras');
        return undefined;
      });
    const faces = await unlessItFails(
      findCameraSeats(looked, (file, at) => {
        // Counted before the look, so the first report says 0 and the last look is not yet
        // included.
        report({ step: 'labels', done: done++, total: looked.length * looksPerCamera });
        return lookAt(file, at, signal);
      }),
    );
    // These come from the original recordings, so they are empty when the drive is away or there
    // are no microphones.
    const turns = (await unlessItFails(speakerTurns(project, cameras, signal))) ?? [];
    // The sound of the cameras is only of use beside turns to compare it with, so without turns it
    // is not read at all.
    const hearing = turns.length > 0 && cameraSound({ analysis: found, pathOf: copyOf, hop: hopSeconds, signal });
    const heard = hearing ? await unlessItFails(hearing) : undefined;
    // Counts people's seats, not tracks: two sets that both have the seats 0 and 1 make two.
    const mics = new Set(micSets(found).flatMap(({ tracks }) => tracks.map(({ seat }) => seat))).size;
    return labelCameras(
      found.cameras.map(({ name }) => name),
      faces,
      seatsByEar(heard ?? [], turns),
      mics,
    );
  }

  const hostFor = (project: Folder, folder: Folder, run: Parameters<typeof takeIn>[3]): IntakeHost => ({
    analyze: (job, signal, onProgress) =>
      analysis.ask(job, { signal, onProgress }).catch((failure: Error) => {
        // Finds what ended the process at the end of the message: both "process ended with code
        // 3." and "process ended with 3." give 3. The person then reads a sentence about the
        // analysis; failures of another form pass unchanged.
        const code = /process ended with (?:code )?(.+)\.$/.exec(failure.message)?.[1];
        throw code === undefined ? failure : new Error(`The podcast analysis stopped unexpectedly (${code}).`);
      }),
    remember: (paths) => ledger.recordOriginals(project, folder, paths),
    label: (cameras) => label(project, cameras, run),
    // Amends the history instead of adding a step, so a copy that arrives is nothing the person
    // can undo by itself.
    place: (path, made) => histories.amend(project, [path], () => moveInside(project, path, made)),
    async write(cameras, gone) {
      // The record and the files that go are named in one change, so they form a single step of
      // the history. The new record is written first: if a removal fails, files are left over, but
      // the record is already there.
      await writes.change(project, { label: 'Line up the cameras' }, [records.cameras, ...gone], async () => {
        await writeJsonInside(project, records.cameras, cameras);
        for (const path of gone) await removeInside(project, path);
        return { result: undefined };
      });
    },
  });

  /** The recordings to begin with: some files of the folder, or all. */
  async function pickOf(project: Folder, folder: Folder, { only, resume }: StartOptions) {
    // Resuming keeps to the choice in the ledger and ignores any files named now. Undefined, here
    // and below, means the whole folder.
    if (resume) return (await ledger.find(project, folder))?.only;
    const picked = only && (await listRecordings(folder, only));
    // An empty list must not go on as a choice: it is refused, and only undefined stands for all.
    if (picked?.length === 0) throw new Refusal('The files that you chose are no longer there. Choose them again.');
    return picked;
  }

  return {
    /** Hears of each project whose recordings have come in. */
    onLinedUp: (hear: (project: Folder) => unknown) => void linedUp.push(hear),

    /** Answers when all is done, perhaps after an hour. */
    async start(project: Folder, folder: Folder, options: StartOptions = {}): Promise<PodcastStatus> {
      if (existsSync(join(project, records.episode)))
        throw new Refusal('This project already has a cut. Start a new project for another recording.');
      if (!existsSync(folder))
        throw new Refusal('The folder with the recordings is not there. Connect its drive, then try again.');
      // Holds the project for this run; a second start meanwhile is refused.
      await podcast.inRun(project, 'cameras', async (run) => {
        // Read before the session is recorded, because that writes the same ledger entry which a
        // resumed run reads its choice from.
        const only = await pickOf(project, folder, options);
        // A resumed run keeps the workflow that was marked at its first start.
        if (!options.resume) await markWorkflow(project, options.workflow);
        // Recorded before the long work begins, so a run that is stopped can find its folder and
        // its choice again.
        await ledger.recordSession(project, folder, only);
        await takeIn(project, { folder, ...(only && { only }) }, hostFor(project, folder, run), run);
      });
      const now = await podcast.status(project);
      // An interrupted run also gets here, with another state, and nobody is told. The listeners
      // are not awaited: the answer does not wait for the words to be written.
      if (now.state === 'done') for (const hear of linedUp) hear(project);
      return now;
    },
  };
});
