/*
 * Takes one export through its steps: a work folder, a check for room, preparation of the pages,
 * the render, and the placing of the film in the export folder. The film is rendered into the work
 * folder and placed from there only when it is finished. The job's state is updated on the way,
 * and its abort signal is looked at between steps, so that a stop is thrown as an abort and not as
 * a failed render or save.
 */
import { stageOf } from '@vantora/studio-contracts/render/renderStages.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { folderIdentity } from '../projects/findMovedFolder.ts';
import { recordMeta } from './exportMeta.ts';
import { isTemporaryRoom, toolFailure } from './failureWords.ts';
import { placeExport } from './placeExport.ts';
import { withNote } from './readProgress.ts';
import { RenderFailed } from './renderFailed.ts';
import type { RenderJob, RenderParts } from './renderJob.ts';
import { findShortage, freeBytesAt, outputBytes, TEMPORARY_BYTES } from './room.ts';
import { runTool } from './runTool.ts';
import { saveFailure } from './saveFailure.ts';

const oneWorkerNote = 'This disk fits one render worker, so this export takes longer.';

/** One export from the first check to the saved film; answers its path. Whatever happens, no half film stays. */
export async function runRender(job: RenderJob, parts: RenderParts): Promise<string> {
  const { signal } = job.stop;
  const { project, format } = job.options;
  const exportFolder = await parts.exportFolder();
  const work = await parts.workFolders.make(job.id, { project: project.dir, exportFolder });
  try {
    const film = join(work, `film.${format}`);
    // Before the pages are prepared, so that a lack of room shows up before the long work starts.
    await checkRoom(job, work);
    await parts.preparePages(project.dir, signal);
    // Taken before the render: a change made to the project while it runs is not in the
    // fingerprint.
    const fingerprint = await parts.signatureOf(project.dir);
    signal.throwIfAborted();
    const standIn = await parts.standIn?.(job.options);
    if (standIn) job.state.note = standIn.note;
    await renderInto(film, job, parts, standIn?.composition).finally(standIn?.done);
    enterStage(job, 'save');
    const saved = await save(film, exportFolder, job, parts);
    const folderMark = await folderIdentity(project.dir).catch(() => undefined);
    // The film is already saved here, so a failure to record it is noted and does not fail the
    // export.
    await recordMeta(project.dir, job.id, {
      status: 'complete',
      exportedTo: saved,
      folder: project.dir,
      ...(folderMark !== undefined && { folderMark }),
      fingerprint,
      settings: job.settings,
      label: job.label,
      durationMs: Date.now() - job.startedAt,
      ...(job.options.composition && { clip: true }),
    }).catch((failure: unknown) => noteError(failure, 'recordMeta'));
    return saved;
  } finally {
    await parts.workFolders.remove(work);
  }
}

async function checkRoom(job: RenderJob, work: string) {
  const { options, film } = job;
  const scale = options.outputResolution ? 4 : 1;
  const seconds = film.seconds ?? 0;
  // The rate is a fraction: 30000 over 1001 gives about 29.97.
  const framesPerSecond = options.fps.num / options.fps.den;
  // Kept on the job before the check, so the needs can be read there even when the check refuses.
  // A film of unknown length is reckoned with 0 seconds.
  job.places = [
    {
      folder: dirname(work),
      need: scale * outputBytes(options.format, { ...film, seconds }, framesPerSecond),
      onOutput: true,
    },
    { folder: tmpdir(), need: TEMPORARY_BYTES, onOutput: false },
  ];
  const refusal = await findShortage(job.places);
  if (refusal) throw new RenderFailed(refusal.message, { kind: 'room', refusal });
}

async function renderInto(outputPath: string, job: RenderJob, parts: RenderParts, composition?: string) {
  const { signal } = job.stop;
  const options = { ...job.options, ...(composition && { composition }), jobId: job.id, outputPath };
  const freeAtStart = await freeBytesAt(dirname(outputPath)).catch(() => undefined);
  let end = await runTool(job, options, options.workers, parts);
  // A second try is made only when the tool failed by itself for want of temporary room. A tool
  // ended by a signal, a filled disk or a stopped job does not start again.
  if (end.code !== 0 && !end.signal && !end.diskFilled && !signal.aborted && isTemporaryRoom(end.errors)) {
    job.state.note = oneWorkerNote;
    enterStage(job, 'prepare');
    // The note is set before the stage is entered, because `enterStage` puts it into the stage's
    // text.
    end = await runTool(job, options, '1', parts, ['--experimental-fast-capture=false']);
  }
  signal.throwIfAborted();
  // An exit code of 0 is not enough: a film that is missing or has no bytes counts as a failure.
  if (
    end.code === 0 &&
    (await stat(outputPath).then(
      ({ size }) => size > 0,
      () => false,
    ))
  )
    return;
  const { written } = end;
  const disk = {
    progress: job.state.progress,
    ...(freeAtStart !== undefined && { freeAtStart }),
    ...(written !== undefined && { written }),
  };
  // The tool was ended from outside in this case, so its own last lines would not name the cause.
  const errors = end.diskFilled ? '[disk_full] The disk filled up.' : end.errors;
  throw toolFailure({ ...end, errors }, disk);
}

async function save(film: string, folder: string, job: RenderJob, { placeFile }: RenderParts) {
  const { signal } = job.stop;
  const { project, format } = job.options;
  const placement = { name: job.name, ending: `.${format}`, signal };
  try {
    return await placeExport(film, { ...placement, folder }, placeFile);
  } catch (failure) {
    // A stopped job ends here and puts no second copy into the project.
    signal.throwIfAborted();
    const videoGone = !(await stat(film).catch(() => undefined));
    // The finished film would go with the work folder, so a copy is tried in the project's
    // `renders`. The save still fails, but the failure can name where the film was kept.
    const kept = await mkdirInside(project.dir, 'renders')
      .then((renders) => placeExport(film, { ...placement, folder: renders }, placeFile))
      .catch(() => undefined);
    throw saveFailure(failure, { folder, videoGone, ...(kept && { kept: `renders/${basename(kept)}` }) });
  }
}

function enterStage({ state }: RenderJob, key: 'prepare' | 'save'): void {
  const { from, label } = stageOf(key);
  // Progress never goes back: a second try at 40 stays at 40 even if `prepare` begins lower.
  state.progress = Math.max(state.progress, from);
  state.stage = withNote(label, state.note);
}
