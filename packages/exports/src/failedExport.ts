/*
 * Brings a failed render job to its end. The failure becomes one sentence for the person and a set
 * of facts, and from these come the job's final log, an error report, the project's record and the
 * returned `FailedExport`. `failureRecord` gathers the facts while the finished log is already on
 * the job, so report and record tell the same. Failures to write the record or the logs are
 * caught, so neither keeps the person from the answer.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { FailedExport } from '@vantora/studio-contracts/exports/exportRecords.ts';
import { stageAt } from '@vantora/studio-contracts/exports/renderStages.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { tmpdir } from 'node:os';
import { browserErrorOf, diskAtEnd, diskFacts, placeOf, sourceShapes } from './exportFacts.ts';
import { recordMeta } from './exportMeta.ts';
import { type FailureFacts, RenderFailed } from './renderFailed.ts';
import type { RenderJob } from './renderJob.ts';
import { keepDiagnostics, scrubbed } from './renderLog.ts';

const longestToolText = 2000;

export interface FailureParts {
  /** For the whole output of failed renders. */
  diagnosticsFolder: Folder;
  /** Requests that agents worked on in a project at some time between the two moments. */
  runsBetween: (project: Folder, from: Epoch, to: Epoch) => { id: string; status: string; files: readonly string[] }[];
  /** The person has allowed reports to carry words of programs. */
  mayTellWords: () => boolean;
  /** Which browser records, or with `isAwaited` why none is ready. */
  browserFacts?: (isAwaited: boolean) => Record<string, string | number>;
}

/** Ends a job that failed: its sentence for the person, its record in the project, its logs, and a report. */
export async function failedExport(job: RenderJob, failure: unknown, parts: FailureParts): Promise<FailedExport> {
  // A `Refusal` brings a sentence meant for the person. Anything else is unexpected: it is noted
  // here with its own error, since the report below carries only "Export failed".
  if (!(failure instanceof Refusal)) noteError(failure, 'export');
  const error =
    failure instanceof Refusal
      ? failure.message
      : 'The export failed. Try again; if it keeps happening, the export logs say more.';
  // A failure without facts of its own counts as `prepare`, which also puts the job's step into
  // the record.
  const facts: FailureFacts = failure instanceof RenderFailed ? failure.facts : { kind: 'prepare' };
  const { cloudPending, fault, refusal, folderRefused, kept } = facts;
  const { dir } = job.options.project;
  const runs = parts.runsBetween(dir, job.startedAt, Date.now());
  // The log gets the agent runs with their files; the report gets only their number.
  const info = { ...job.log.info, ...(runs.length > 0 && { agentRuns: runs }) };
  job.log = { ...job.log, info, endedAt: Date.now(), outcome: 'failed', error, code: facts.cliCode };

  // For a cloud job this is `false`, and spreading `false` adds nothing. The argument is true when
  // the job failed while at its browser step.
  const browser = !job.cloud && parts.browserFacts?.(job.step === 'browser');
  const diagnostics = { ...(await failureRecord(job, facts)), ...browser, agent_runs: runs.length };
  // Scrubbed first and cut afterwards, so scrubbing sees the whole text. The end is kept, at most
  // 2000 characters.
  const words = parts.mayTellWords() && { cli_text: scrubbed(job.log, job.log.stderr).slice(-longestToolText) };
  noteError(new Error('Export failed'), 'exportFailed', { ...diagnostics, ...words });
  await recordMeta(dir, job.id, { status: 'failed', error, diagnostics, folder: dir }).catch(() => {});
  await keepDiagnostics(parts.diagnosticsFolder, job.id, job.log).catch((why: unknown) =>
    console.warn('Export diagnostic logs could not be saved', why),
  );
  // Set after the record and logs were tried, so whoever sees `failed` here needn't wait for them.
  job.state = { ...job.state, status: 'failed', error };
  const { id: jobId, label, settings, cloud } = job;
  // Only facts that hold become keys; the others are absent rather than `undefined`.
  const ways = {
    ...(kept && { kept }),
    ...(fault && { fault }),
    ...(refusal && { refusal }),
    ...(folderRefused && { folderRefused }),
    ...(cloudPending && { cloudPending }),
  };
  return { jobId, projectPath: dir, label, settings, error, at: Date.now(), ...(cloud && { cloud }), ...ways };
}

/**
 * Later spreads win over earlier ones, so `more` from the failure itself has the last word on a
 * key.
 */
async function failureRecord(job: RenderJob, { kind, cliCode, exitCode, signal, more }: FailureFacts) {
  const { options, state, log, exportFolder } = job;
  const { dir } = options.project;
  const isLocalTool = kind === 'cli' && !job.cloud;
  // Takes the first quoted path after a file error: "ENOENT: no such file or directory, open
  // '/a/b.png'" gives `/a/b.png`. Only the kind of place it lies in is recorded, not the path.
  const named = /(?:ENOENT|EACCES|EPERM|EIO)\b[^']*'(.+?)'/.exec(log.stderr)?.[1];
  return {
    render_id: job.id,
    failure: kind,
    target: job.cloud ? 'cloud' : 'local',
    format: options.format,
    stage: stageAt(state.progress).key,
    progress: Math.round(state.progress),
    duration_ms: Date.now() - job.startedAt,
    cli_code: cliCode ?? null,
    exit_code: exitCode ?? null,
    signal: signal ?? null,
    ...(kind !== 'cli' && kind !== 'save' && { prepare_step: job.step }),
    ...(kind === 'save' && { save_place: placeOf(exportFolder, { project: dir }) }),
    ...(named && { path_place: placeOf(named, { project: dir, output: exportFolder, temp: tmpdir() }) }),
    ...(isLocalTool && { browser_error: browserErrorOf(log.stderr) }),
    ...(isLocalTool && (await sourceShapes(dir, options.composition ?? FILM_PAGE))),
    ...diskFacts(job),
    ...(await diskAtEnd(job)),
    ...more,
  };
}
