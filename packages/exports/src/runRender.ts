import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { stageOf } from '@vantora/studio-contracts/exports/renderStages.ts';
import { readFailure } from '@vantora/studio-contracts/exports/toolLines.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { answerFrom } from '@vantora/system/files/notAnswering.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { readdir, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { cloudOrder, cloudOrderIsOver } from './cloudOrder.ts';
import { type Copies, copyExport } from './copyExport.ts';
import { recordMeta, type RenderMeta } from './exportMeta.ts';
import { isTemporaryRoom, toolFailure } from './failureWords.ts';
import { placeExport } from './placeExport.ts';
import { addNote, withNote } from './readProgress.ts';
import { buildRenderArgs, cloudRenderArgs, cloudSettings } from './renderArguments.ts';
import { RenderFailed } from './renderFailed.ts';
import type { RenderJob, RenderParts } from './renderJob.ts';
import { findShortage, freeBytesAt, outputBytes, TEMPORARY_BYTES, volumeKind } from './room.ts';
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
  const exportFolder = (job.exportFolder = await parts.exportFolder(project.dir));
  const work = await parts.workFolders.make(job.id, { project: project.dir, exportFolder });
  try {
    const film = join(work, `film.${format}`);
    await checkRoom(job, work);
    job.step = 'scenes';
    await parts.preparePages(project.dir, signal);
    if (!job.options.composition) await parts.checkScenes(project.dir);
    const fingerprint = await parts.signatureOf(project.dir);
    await (job.cloud ? renderInCloud(film, fingerprint, job, parts) : renderHere(film, fingerprint, job, parts));
    enterStage(job, 'save');
    const saveBegan = Date.now();
    const path = await save(film, exportFolder, job, parts);
    if (job.cloud) await cloudOrderIsOver(project.dir).catch((failure: unknown) => noteError(failure, 'cloudOrder'));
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
    await recordMeta(project.dir, job.id, meta).catch((failure: unknown) => noteError(failure, 'recordMeta'));
    return {
      path,
      fingerprint,
      saveMs: Date.now() - saveBegan,
      ...(await copyExport(job, path, meta, parts.placeFile)),
    };
  } finally {
    await parts.workFolders.remove(work);
  }
}

async function checkRoom(job: RenderJob, work: string) {
  const { options, film, size, files = 1 } = job;
  const need =
    files * outputBytes(options.format, { ...size, seconds: film.seconds ?? 0 }, options.fps.num / options.fps.den);
  const temporary = { folder: tmpdir(), need: TEMPORARY_BYTES, onOutput: false };
  job.places = [{ folder: dirname(work), need, onOutput: true }, ...(job.cloud ? [] : [temporary])];
  const freeAtStart = await freeBytesAt(work).catch(() => undefined);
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
    if (end.code !== 0 && !end.signal && !end.diskFilled && !signal.aborted && isTemporaryRoom(end.errors)) {
      addNote(job.state, oneWorkerNote);
      enterStage(job, 'prepare');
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

async function renderInCloud(outputPath: string, fingerprint: string, job: RenderJob, parts: RenderParts) {
  const { signal } = job.stop;
  const folder = job.exportFolder!;
  // Nothing is paid for that could not be saved.
  await parts
    .placeFile('probe', '', join(folder, `.vantora-export-probe-${job.id}`), signal)
    .catch((failure: unknown) => {
      throw saveFailure(failure, { folder });
    });
  const access = await parts.cloudAccess();
  if (!access)
    throw new Refusal('Cloud export uses your Zentrik sign-in. Sign in to Zentrik, or export on this computer.');
  job.log.secrets.push(access.token);
  job.step = 'cli';
  const { dir } = job.options.project;
  const settings = cloudSettings(job.options);
  const key = await cloudOrder(dir, { film: fingerprint, settings }, job.id);
  const args = cloudRenderArgs({ ...job.options, jobId: job.id, outputPath }, key);
  // What the person agreed to leave out would otherwise count as missing.
  if (await parts.isReceived(dir)) args.push('--received');
  const env = { VANTORA_CLOUD_URL: access.address, VANTORA_CLOUD_TOKEN: access.token };
  const end = await runTool(job, { args, env, folder: dirname(outputPath) }, parts);
  const failure = readFailure(end.errors);
  if (failure?.code === 'cloud_failed' || (!failure && signal.aborted)) await cloudOrderIsOver(dir);
  // The person has to know of a render that goes on there.
  if (!failure) signal.throwIfAborted();
  await refuseNoFilm(outputPath, job, end);
}

async function refuseNoFilm(outputPath: string, job: RenderJob, end: Awaited<ReturnType<typeof runTool>>) {
  // Where the drive was pulled, whatever the tool says of it would blame the film.
  await answerFrom('export folder', () => readdir(dirname(outputPath))).catch((failure: unknown) => {
    throw saveFailure(failure, { folder: job.exportFolder! });
  });
  if (end.code === 0 && (await factsOf(outputPath))?.size) return;
  const errors = end.diskFilled ? '[disk_full] The disk filled up.' : end.errors;
  throw toolFailure(
    { ...end, errors },
    { progress: job.state.progress, freeAtStart: job.disk?.freeAtStart, written: job.disk?.own },
  );
}

async function save(film: string, folder: string, job: RenderJob, { placeFile, beforeSave }: RenderParts) {
  const { signal } = job.stop;
  const { project, format } = job.options;
  const placement = { name: job.name, ending: `.${format}`, signal };
  try {
    return await placeExport(
      film,
      { ...placement, folder, announce: (path) => beforeSave(project.dir, path) },
      placeFile,
    );
  } catch (failure) {
    signal.throwIfAborted();
    const videoGone = !(await factsOf(film)) && (await factsOf(folder)) !== undefined;
    const kept = await mkdirInside(project.dir, 'renders')
      .then((renders) => placeExport(film, { ...placement, folder: renders }, placeFile))
      .catch(() => undefined);
    throw saveFailure(failure, { folder, videoGone, ...(kept && { kept: `renders/${basename(kept)}` }) });
  }
}

/** A drive that hangs must not hold up the line. */
const factsOf = (path: string) => answerFrom('export folder', () => stat(path)).catch(() => undefined);

function enterStage({ state }: RenderJob, key: 'prepare' | 'save'): void {
  const { from, label } = stageOf(key);
  state.progress = Math.max(state.progress, from);
  state.stage = withNote(label, state.note);
}
