import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isAtWork, isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { appendJsonLines } from '@vantora/system/files/jsonFile.ts';
import { recordLines } from '@vantora/system/process/readLines.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { type Fields, fieldsOf } from '@vantora/agents/parsers/parser.ts';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';

import { type JobRecord, publicJob } from './jobRecord.ts';
import { proofOf } from './ownProof.ts';
import { restoreJob } from './restoreJob.ts';
import { jsonWithout } from './trace/secrets.ts';

function jobLogFile(project: Folder): string {
  return join(project, '.vantora', 'agent-runs.jsonl');
}

interface LogIssue {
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
  cause?: unknown;
}

type Read = { job: Fields } | { cleared: Fields } | LogIssue['code'];

function readEntry(entry: Fields): Read {
  if (entry.type === 'tombstone') {
    return typeof entry.id === 'string' && typeof entry.projectPath === 'string'
      ? { cleared: entry }
      : 'invalid-tombstone';
  }
  if (entry.type === 'upsert') return fieldsOf(entry.job) ? { job: fieldsOf(entry.job)! } : 'invalid-upsert';
  if (entry.type !== undefined) return 'unknown-event';
  const facts = [entry.id, entry.projectPath, entry.status];
  const damaged = facts.some((fact) => fact !== undefined) && facts.some((fact) => typeof fact !== 'string');
  return damaged ? 'invalid-job' : { job: entry };
}

function readLine(text: string): Read {
  try {
    const entry = fieldsOf(JSON.parse(text));
    return entry ? readEntry(entry) : 'invalid-record';
  } catch {
    return 'malformed-line';
  }
}

/**
 * The last word on each job; a damaged line costs itself alone. Read line by line, since the file only grows.
 * `includeCleared`: also those that were taken back.
 */
export async function readJobLog(project: Folder, { includeCleared = false } = {}) {
  const jobs = new Map<unknown, Fields>();
  const issues: LogIssue[] = [];
  let highestNumber = 0;
  let line = 0;
  try {
    for await (const text of recordLines(createReadStream(jobLogFile(project)))) {
      line += 1;
      if (!text.trim()) continue;
      const read = readLine(text);
      if (typeof read === 'string') issues.push({ code: read, line });
      else if ('job' in read) {
        jobs.set(read.job.id, read.job);
        if (Number.isSafeInteger(read.job.number)) highestNumber = Math.max(highestNumber, read.job.number as number);
      } else if (!includeCleared) jobs.delete(read.cleared.id);
    }
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code !== 'ENOENT') issues.push({ code: 'read-failed', cause });
  }
  jobs.delete(undefined);
  return { jobs: [...jobs.values()], highestNumber, issues };
}

/** Ended jobs as the table keeps them. What was at work when the app stopped is none. `highestNumber`: also of those taken back. */
export async function restoreJobs(
  project: Folder,
  secret: string,
): Promise<{ jobs: JobRecord[]; highestNumber: number }> {
  const { jobs, highestNumber, issues } = await readJobLog(project);
  for (const { code, line, cause } of issues) noteError(cause ?? new Error(code), 'jobLog', { line: line ?? 0 });
  const restored = jobs.map((logged) => restoreJob(logged, project, logged.proof === proofOf(logged, secret)));
  return { jobs: restored.filter((job) => job !== undefined), highestNumber };
}

/** Runs that stand in the log of the folder that theirs names too: this project is a copy of that, and was not moved. */
export async function runsOfOriginal(project: Folder, jobs: readonly JobRecord[]): Promise<Set<unknown>> {
  // A log that came from elsewhere names folders of another computer.
  const places = new Set(jobs.filter(({ shipped }) => !shipped).map(({ own }) => own.logged.writtenIn));
  const others = [...places].filter((place) => place !== undefined && place !== '' && place !== project);
  const logs = await Promise.all(others.map((place) => readJobLog(place!)));
  return new Set(logs.flatMap((log) => log.jobs.map(({ id }) => id)));
}

async function isFolder(path: string) {
  return stat(path).then(
    (found) => found.isDirectory(),
    () => false,
  );
}

export function closedFailure({ engine }: Pick<AgentJob, 'engine'>): RunFailure {
  return { kind: 'cancelled', engine, message: 'Vantora was closed before this was finished.' };
}

/**
 * The last word on a job that has not ended, in case there is no later one: after a crash the person finds the request
 * and can go on from it.
 */
function asCutOff(job: AgentJob): AgentJob {
  const ended = { status: 'cancelled', endedAt: Date.now(), activity: '', failure: closedFailure(job) } as const;
  return { ...job, ...ended, ...(isAtWork(job) && { cutOff: true }) };
}

interface LogParts {
  secret: () => Promise<string>;
  hidden?: (job: JobRecord) => Iterable<string>;
  answersFile?: (project: Folder) => Promise<string>;
}

/** Writes in the order of the changes. A project whose folder is gone keeps no log. */
export function createJobLog({ answersFile, hidden = () => [], secret }: LogParts) {
  const logged = new Set<string>();
  let last: Promise<unknown> = Promise.resolve();

  function write(project: Folder, line: () => Promise<object>, fileOf = async (folder: Folder) => jobLogFile(folder)) {
    last = last
      .then(async () => {
        // A folder that is gone must not come back because of its log.
        if (await isFolder(project)) await appendJsonLines(await fileOf(project), [await line()], { mode: 0o600 });
      })
      .catch((failure: unknown) => noteError(failure, 'jobLogWrite'));
  }

  return {
    record(job: JobRecord) {
      if (job.kind === 'mcp' || job.own.request.hidden) return;
      const shown = { ...publicJob(job), id: job.own.logged.id ?? job.id };
      const { ranIn, reopens } = job.own.logged;
      const whole = {
        ...(isLive(job) ? asCutOff(shown) : shown),
        ...(reopens && { reopens }),
        ...(ranIn && ranIn !== job.projectPath && { ranIn }),
      };
      const told = JSON.parse(jsonWithout(hidden(job), whole)) as Fields;
      const isKnown = logged.has(job.id);
      logged.add(job.id);
      write(job.projectPath, async () => {
        const entry = { ...told, proof: proofOf(told, await secret()) };
        return isKnown ? { type: 'upsert', job: entry } : entry;
      });
    },
    /** Answers of the person, for the scripts of workflows: no agent and no received project can put a yes there. */
    answered(job: JobRecord, answers: readonly object[]) {
      if (!answersFile) return;
      for (const answer of answers) {
        const told = JSON.parse(jsonWithout(hidden(job), { ...answer, at: Date.now() })) as Fields;
        write(job.movedFrom ?? job.projectPath, async () => told, answersFile);
      }
    },
    /** The job was taken back: as if it had never been sent. */
    clear({ id, own, projectPath }: JobRecord) {
      logged.delete(id);
      write(projectPath, async () => ({ type: 'tombstone', id: own.logged.id ?? id, projectPath }));
    },
    written: () => last,
  };
}

export type JobLog = ReturnType<typeof createJobLog>;
