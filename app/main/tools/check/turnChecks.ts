import { checkedByApp } from '@vantora/agent-runtime/guidance/coreGuide.ts';
import { type Baseline, errorKey, errorKeys } from '@vantora/agent-runtime/tools/check/markTurn.ts';
import type { JobRecord } from '@vantora/agent-runtime/runs/jobRecord.ts';
import type { JobTable } from '@vantora/agent-runtime/runs/jobTable.ts';
import type { LintFinding, LintResult } from '@vantora/core/lint/finding.ts';
import type { AgentJob, JobCheck } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { isAtWork, isLive } from '@vantora/studio-contracts/jobs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';

export interface TurnCheckParts {
  table: Pick<JobTable, 'all' | 'find' | 'keep' | 'publish'>;
  lint: (project: Folder, signal: AbortSignal) => Promise<LintResult>;
  signatureOf: (project: Folder) => Promise<string>;
  /** Works on the project as it was before a request; nothing where that is not kept. */
  asBefore: <Result>(job: AgentJob, work: (folder: Folder) => Promise<Result>) => Promise<Result | undefined>;
}

interface OpenCheck {
  baseline: Promise<Baseline>;
  ended: AbortController;
  /** The agent was sent back to work once; a fault that it cannot mend must not keep it for ever. */
  wentOn?: true;
}

/** The linter gave up on the film: then nothing is known of it. */
const hasGivenUp = ({ findings }: LintResult) => findings.some(({ code }) => code.startsWith('lint_'));

/** Looks at the film before and after each turn, so that only what the turn broke counts against it. */
export function createTurnChecks({ asBefore, lint, signatureOf, table }: TurnCheckParts) {
  const open = new Map<string, OpenCheck>();

  async function readBaseline(project: Folder, signal: AbortSignal): Promise<Baseline> {
    try {
      const before = await signatureOf(project);
      const result = await lint(project, signal);
      if (hasGivenUp(result)) return { unknown: 'the check took too long' };
      // The agent was quicker: some of these faults may be its own.
      if ((await signatureOf(project)) !== before) return { unknown: 'the files changed meanwhile' };
      return { errors: errorKeys(result.findings) };
    } catch (failure) {
      if (!signal.aborted) noteError(failure, 'turnBaseline');
      return { unknown: 'it could not be checked' };
    }
  }

  /** For an agent that was quicker than the look at what it found: its step knows how the film was. */
  async function earlier(job: AgentJob, signal: AbortSignal): Promise<Baseline | undefined> {
    return asBefore(job, async (folder): Promise<Baseline> => {
      const result = await lint(folder, signal);
      return hasGivenUp(result) ? { unknown: 'the check took too long' } : { errors: errorKeys(result.findings) };
    });
  }

  function begin({ id, projectPath }: AgentJob) {
    const ended = new AbortController();
    open.set(id, { ended, baseline: readBaseline(projectPath, ended.signal) });
  }

  /** The errors that are there now and were not before the turn. */
  async function newErrors(job: AgentJob): Promise<LintFinding[] | 'unknown' | 'timed-out'> {
    const { id, projectPath } = job;
    const entry = open.get(id);
    if (!entry) return 'unknown';
    const { signal } = entry.ended;
    const result = await lint(projectPath, signal);
    if (hasGivenUp(result)) return 'timed-out';
    if (result.ok) return [];
    const read = await entry.baseline;
    const baseline = 'unknown' in read ? await earlier(job, signal) : read;
    if (!baseline || 'unknown' in baseline) return 'unknown';
    const keys = new Set(baseline.errors);
    return result.findings.filter((finding) => {
      const key = errorKey(finding);
      const isNew = finding.severity === 'error' && !keys.has(key);
      if (isNew) keys.add(key);
      return isNew;
    });
  }

  async function finish(job: JobRecord) {
    const tell = (check: JobCheck) => {
      job.check = check;
      table.publish(job);
    };
    tell({ state: 'checking' });
    try {
      const found = await newErrors(job);
      if (found === 'timed-out') tell({ state: 'unchecked', why: found });
      else if (found === 'unknown') tell({ state: 'unchecked' });
      else tell({ state: 'checked', problems: found.map(problemOf) });
    } catch (failure) {
      noteError(failure, 'turnCheck');
      tell({ state: 'unchecked' });
    }
    table.keep(job);
  }

  /** Words for an agent that has broken something and does not know it. */
  async function afterTurn(job: JobRecord): Promise<string | undefined> {
    const entry = open.get(job.id);
    const isAlone = !table
      .all()
      .some((other) => other !== job && isAtWork(other) && other.projectPath === job.projectPath);
    if (!checkedByApp.has(job.engine) || job.kind !== 'run' || !entry || entry.wentOn || !isAlone) return undefined;
    job.check = { state: 'checking' };
    table.publish(job);
    const found = await newErrors(job).catch((failure: unknown) => {
      if (!entry.ended.signal.aborted) noteError(failure, 'checkCarryOn');
      return 'unknown' as const;
    });
    delete job.check;
    if (typeof found === 'string' || !found.length) return undefined;
    entry.wentOn = true;
    job.notice = "The app's check found a problem this change brought in; the agent is fixing it.";
    table.publish(job);
    const lines = found.map(problemOf).map(({ message, where }) => `- ${message}${where ? ` (${where})` : ''}`);
    return [
      'The app checked the video after your turn and found errors your change brought in:',
      ...lines,
      'Fix each one, then take a still of the moment you changed with vantora snapshot and look at it before you reply.',
    ].join('\n');
  }

  return {
    afterTurn,
    /** Hears of every change of a job. */
    follow(shown: AgentJob) {
      const isRun = shown.kind === 'run' || shown.kind === 'comment';
      if (isRun && isAtWork(shown) && !open.has(shown.id)) return begin(shown);
      const entry = open.get(shown.id);
      const job = table.find(shown.id);
      if (!entry || isLive(shown) || job?.check) return;
      const over = () => {
        entry.ended.abort();
        open.delete(shown.id);
      };
      if (!job || shown.status !== 'done' || !shown.changedFiles?.length) return over();
      void finish(job).finally(over);
    },
    /** The faults from before the job's turn. */
    baselineOf: async (id: string | undefined): Promise<Baseline> =>
      (await open.get(id ?? '')?.baseline) ?? { unknown: 'different turn' },
    end() {
      for (const { ended } of open.values()) ended.abort();
      open.clear();
    },
  };
}

export type TurnChecks = ReturnType<typeof createTurnChecks>;

function problemOf({ message, selector, elementId, file }: LintFinding) {
  const where = selector ?? (elementId && `#${elementId}`) ?? file;
  return { message, ...(where && { where }) };
}
