/*
 * Keeps a project's ended jobs in a file of JSON lines inside its folder and reads them back.
 * createJobLog only appends, so a job may have several lines; readJobLog folds them into the last
 * state of each job and gathers issues instead of throwing. restoreJobs reports those issues,
 * drops what is not an ended job and turns the rest into records for the table. Writes hang on one
 * promise chain, which written hands out to whoever must wait for them.
 */
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/jobs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { appendJsonLines } from '@vantora/system/files/jsonFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';

import { isSessionId } from '../agents/engines.ts';
import { type Fields, fieldsOf, numberOf, parseObject } from '../agents/parsers/parser.ts';
import { type JobRecord, publicJob } from './jobRecord.ts';

export function jobLogFile(project: Folder): string {
  return join(project, '.vantora', 'agent-runs.jsonl');
}

const statuses = new Set(['done', 'failed', 'cancelled']);

export interface LogIssue {
  code:
    | 'malformed-line'
    | 'invalid-record'
    | 'invalid-job'
    | 'invalid-upsert'
    | 'invalid-tombstone'
    | 'unknown-event'
    | 'read-failed';
  /** From 1. */
  line?: number;
  /**
   * Set only with 'read-failed', which in turn has no line.
   */
  cause?: unknown;
}

/**
 * A plain string is the code of an issue; the objects say whether the line sets a job or removes
 * one.
 */
type Read = { job: Fields } | { cleared: Fields } | LogIssue['code'];

/**
 * Knows three forms: a tombstone, an upsert that wraps the job, and a line without a type that is
 * the job itself.
 */
function readEntry(entry: Fields): Read {
  if (entry.type === 'tombstone') {
    return typeof entry.id === 'string' && typeof entry.projectPath === 'string'
      ? { cleared: entry }
      : 'invalid-tombstone';
  }
  if (entry.type === 'upsert') return fieldsOf(entry.job) ? { job: fieldsOf(entry.job)! } : 'invalid-upsert';
  if (entry.type !== undefined) return 'unknown-event';
  const facts = [entry.id, entry.projectPath, entry.status];
  // An untyped entry with some of the three facts must have all of them as strings: an id and a
  // status without a projectPath are damaged. An entry with none of them passes here and is
  // dropped by restoreJobs, which needs an id.
  const damaged = facts.some((fact) => fact !== undefined) && facts.some((fact) => typeof fact !== 'string');
  return damaged ? 'invalid-job' : { job: entry };
}

/** The last word on each job; a damaged line costs itself alone. Read line by line, since the file only grows. */
export async function readJobLog(project: Folder): Promise<{ jobs: Fields[]; issues: LogIssue[] }> {
  // Setting a key again replaces the job but keeps its place, so jobs come out in the order of
  // their first lines.
  const jobs = new Map<string, Fields>();
  const issues: LogIssue[] = [];
  let line = 0;
  try {
    for await (const text of createInterface({ input: createReadStream(jobLogFile(project)), crlfDelay: Infinity })) {
      line += 1;
      if (!text.trim()) continue;
      const entry = parseObject(text);
      // Sorts lines that gave no object. Text that begins like another JSON value, such as [1] or
      // null, is an 'invalid-record'; a broken object or other text is a 'malformed-line'.
      const read = entry ? readEntry(entry) : /^\s*(?:\{|[^[\dntf"-])/.test(text) ? 'malformed-line' : 'invalid-record';
      if (typeof read === 'string') issues.push({ code: read, line });
      else if ('cleared' in read) jobs.delete(keyOf(read.cleared));
      else jobs.set(keyOf(read.job), read.job);
    }
  } catch (cause) {
    // No file simply means no jobs yet. After any other failure the jobs read so far are still
    // returned.
    if ((cause as NodeJS.ErrnoException).code !== 'ENOENT') issues.push({ code: 'read-failed', cause });
  }
  return { jobs: [...jobs.values()], issues };
}

/**
 * The id alone is not enough: the same id under two project paths counts as two jobs, and a
 * tombstone removes only the one whose path matches too.
 */
function keyOf({ id, projectPath }: Fields): string {
  return JSON.stringify([id, projectPath]);
}

interface Restoring {
  project: Folder;
  /** Where the folder was before it was moved or renamed on this computer. */
  formerPaths?: readonly Folder[];
}

/** Ended jobs as the table keeps them. What was at work when the app stopped is none, and never runs by itself. */
export async function restoreJobs({ project, formerPaths = [] }: Restoring): Promise<JobRecord[]> {
  const { jobs, issues } = await readJobLog(project);
  for (const { code, line, cause } of issues) noteError(cause ?? new Error(code), 'jobLog', { line: line ?? 0 });
  const here = new Set([project, ...formerPaths]);
  return jobs
    .filter(
      ({ id, status, startedAt }) =>
        typeof id === 'string' && statuses.has(String(status)) && numberOf(startedAt) !== undefined,
    )
    .map((fields) => restored(fields as unknown as AgentJob, project, here.has(String(fields.projectPath))));
}

/**
 * Private fields, the seal and the queue place are not taken over from the file, and projectPath
 * becomes the folder where the log lies now.
 */
function restored(logged: AgentJob, project: Folder, ranHere: boolean): JobRecord {
  const known = Object.entries(logged).filter(
    ([name]) => !name.startsWith('_') && name !== 'seal' && name !== 'queuePlace',
  );
  const job = { ...Object.fromEntries(known), projectPath: project } as unknown as JobRecord;
  // An abort controller cannot be kept in JSON, so each restored job gets a fresh one.
  job._stop = new AbortController();
  job.log = Array.isArray(logged.log) ? logged.log : [];
  job.steps = Array.isArray(logged.steps) ? logged.steps : [];
  job.target ??= null;
  if (!isSessionId(job.sessionId)) delete job.sessionId;
  if (ranHere) return job;
  // Its conversation and its undo lie on another computer.
  delete job.sessionId;
  delete job.referenceChanges;
  // A shipped job cannot be taken up again: continue in the job controls answers null for it.
  return { ...job, shipped: true };
}

async function isFolder(path: string) {
  return stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );
}

/** Writes in the order of the changes. A project whose folder is gone keeps no log. */
export function createJobLog() {
  // Ids that this log has already recorded. The first line of a job is the bare job, later ones
  // are upserts, and readEntry takes both.
  const logged = new Set<string>();
  let last: Promise<unknown> = Promise.resolve();

  return {
    record(job: JobRecord) {
      if (isLive(job) || job.kind === 'mcp') return;
      // The copy is made now, not when its turn to be written comes, so later changes of the job
      // do not slip into this line. A job that got a new id in the table is logged under its old
      // one.
      const shown = { ...publicJob(job), id: job._logId ?? job.id };
      const line = logged.has(job.id) ? { type: 'upsert', job: shown } : shown;
      logged.add(job.id);
      // The catch keeps the chain going: one failed write is noted and the next still runs.
      last = last
        .then(async () => {
          // A folder that is gone must not come back because of its log.
          if (await isFolder(job.projectPath))
            await appendJsonLines(jobLogFile(job.projectPath), [line], { mode: 0o600 });
        })
        .catch((failure: unknown) => noteError(failure, 'jobLogWrite'));
    },
    // Covers the writes recorded up to this call; ask again after recording more.
    written: () => last,
  };
}

export type JobLog = ReturnType<typeof createJobLog>;
