/*
 * Carries one export from a fresh work folder to a placed film: room is checked, pages are
 * prepared, the film is rendered in the cloud or here, then it is moved to the export folder and
 * recorded. The steps talk through `job`, which they change as they go. `checkRoom` fills
 * `job.places` and `job.disk`, which `runTool` reads while the tool runs, so it has to come before
 * rendering. A local render may run twice, the second time with one worker.
 */
import { stageOf } from '@vantora/studio-contracts/exports/renderStages.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { scratchFolder } from '@vantora/system/paths/scratchFolder.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { basename, dirname, join } from 'node:path';
import { renderInCloud } from './cloudRender.ts';
import { type Copies, copyExport } from './copyExport.ts';
import { recordMeta, type RenderMeta } from './exportMeta.ts';
import { isTemporaryRoom } from './failureWords.ts';
import { placeExport } from './placeExport.ts';
import { addNote, withNote } from './readProgress.ts';
import { buildRenderArgs } from './renderArguments.ts';
import { RenderFailed } from './renderFailed.ts';
import type { RenderJob, RenderParts } from './renderJob.ts';
import { findShortage, freeBytesAt, outputBytes, TEMPORARY_BYTES, volumeKind } from './room.ts';
import { factsOf, refuseNoFilm } from './refuseNoFilm.ts';
import { runTool } from './runTool.ts';
import { saveFailure } from './saveFailure.ts';
import { withStandIns } from './standIns.ts';

const oneWorkerNote = 'This disk fits one render worker, so this export takes longer.';

export interface SavedFilm extends Copies {
  path: string;
  /** The state of the project that it shows. */
  fingerprint: string;
  saveMs: number;
}

/** One export from the first check to the saved film. Whatever happens, no half film stays. */
export async function runRender(job: RenderJob, parts: RenderParts): Promise<SavedFilm> {
  const { signal } = job.stop;
  const { project, format } = job.options;
  // Kept on the job as well, since `watchStall` takes the folder from there.
  const exportFolder = (job.exportFolder = await parts.exportFolder(project.dir));
  const work = await parts.workFolders.make(job.id, { project: project.dir, exportFolder });
  let kept: Awaited<ReturnType<typeof renderInCloud>> | undefined;
  try {
    const film = join(work, `film.${format}`);
    await checkRoom(job, work);
    job.step = 'scenes';
    if (!job.collects) {
      await parts.preparePages(project.dir, signal);
      if (!job.options.composition) await parts.checkScenes(project.dir);
    }
    // Taken before rendering, so an edit made meanwhile doesn't change which state the record
    // names.
    const fingerprint = job.collects?.film ?? (await parts.signatureOf(project.dir));
    if (job.cloud) kept = await renderInCloud(film, fingerprint, job, parts);
    else await renderHere(film, fingerprint, job, parts);
    enterStage(job, 'save');
    const saveBegan = Date.now();
    const path = await save(film, exportFolder, job, parts);
    await kept?.saved(path);
    const meta: RenderMeta = {
      status: 'complete',
      exportedTo: path,
      folder: project.dir,
      folderMark: await folderIdentity(project.dir).catch(() => undefined),
      fingerprint,
      settings: job.settings,
      label: job.label,
      durationMs: Date.now() - job.startedAt,
      audioLoweredDb: job.state.audioLoweredDb,
      cloud: job.cloud,
      ...(job.options.composition && { clip: true }),
    };
    // The film already lies in its place, so a record that can't be written is only reported and
    // the export still succeeds.
    await recordMeta(project.dir, job.id, meta).catch((failure: unknown) => noteError(failure, 'recordMeta'));
    await kept?.over();
    // `saveMs` is worked out before `copyExport` is called, so it covers placing and recording but
    // not the copies.
    return {
      path,
      fingerprint,
      saveMs: Date.now() - saveBegan,
      ...(await copyExport(job, path, meta, parts)),
    };
  } finally {
    kept?.release();
    await parts.workFolders.remove(work);
  }
}

async function checkRoom(job: RenderJob, work: string) {
  const { options, film, size, files = 1 } = job;
  // The frame rate is a fraction: 30000 over 1001 gives about 29.97. A film of unknown length
  // counts as 0 seconds here.
  const need =
    files * outputBytes(options.format, { ...size, seconds: film.seconds ?? 0 }, options.fps.num / options.fps.den);
  const temporary = { folder: await scratchFolder(), need: TEMPORARY_BYTES, onOutput: false };
  job.places = [{ folder: dirname(work), need, onOutput: true }, ...(job.cloud ? [] : [temporary])];
  const freeAtStart = await freeBytesAt(work).catch(() => undefined);
  // Without a first reading the export goes on unmeasured. With one, `leastFree` starts at that
  // value and `runTool` can only lower it.
  if (freeAtStart !== undefined) job.disk = { kind: await volumeKind(work), freeAtStart, leastFree: freeAtStart };
  const refusal = await findShortage(job.places);
  if (refusal) throw new RenderFailed(refusal.message, { kind: 'room', refusal });
}

async function renderHere(outputPath: string, fingerprint: string, job: RenderJob, parts: RenderParts) {
  const { signal } = job.stop;
  const folder = dirname(outputPath);
  await withStandIns(job, parts, async (wanted) => {
    job.step = 'browser';
    await parts.browserReady(signal);
    job.step = 'cli';
    enterStage(job, 'prepare');
    const options = { ...wanted, jobId: job.id, outputPath };
    let end = await runTool(job, { args: buildRenderArgs(options, options.workers), folder, fingerprint }, parts);
    // Tried again only when the tool ended by itself with errors that read as a lack of temporary
    // room. A signal, a filled disk or a cancelled export each rule it out.
    if (end.code !== 0 && !end.signal && !end.diskFilled && !signal.aborted && isTemporaryRoom(end.errors)) {
      addNote(job.state, oneWorkerNote);
      enterStage(job, 'prepare');
      // No `fingerprint` this time, so `runTool` passes over `takeReady` and starts a new process.
      end = await runTool(
        job,
        { args: [...buildRenderArgs(options, '1'), '--experimental-fast-capture=false'], folder },
        parts,
      );
    }
    signal.throwIfAborted();
    await refuseNoFilm(outputPath, job, end);
  });
}

async function save(film: string, folder: string, job: RenderJob, { placeFile, beforeSave }: RenderParts) {
  const { signal } = job.stop;
  const { project, format } = job.options;
  const announce = (path: string) => beforeSave(project.dir, path);
  const placement = { name: job.name, ending: `.${format}`, signal, announce };
  try {
    // The `await` matters: without it a rejected placement would bypass the `catch` below.
    return await placeExport(film, { ...placement, folder }, placeFile);
  } catch (failure) {
    signal.throwIfAborted();
    // True when the film is missing while the folder is there. If both are missing, the error's
    // own code decides.
    const videoGone = !(await factsOf(film)) && (await factsOf(folder)) !== undefined;
    const kept = await mkdirInside(project.dir, 'renders')
      .then((renders) => placeExport(film, { ...placement, folder: renders }, placeFile))
      .catch(() => undefined);
    // Thrown even when the second placement, inside the project, worked; `kept` then names it
    // relative to the project, such as `renders/Trip.mp4`.
    throw saveFailure(failure, { folder, videoGone, ...(kept && { kept: `renders/${basename(kept)}` }) });
  }
}

function enterStage({ state }: RenderJob, key: 'prepare' | 'save'): void {
  const { from, label } = stageOf(key);
  // Progress doesn't go back: if the second try enters `prepare` at 40 and that stage begins at 5,
  // it stays at 40.
  state.progress = Math.max(state.progress, from);
  state.stage = withNote(label, state.note);
}
