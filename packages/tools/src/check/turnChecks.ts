import { factsOf } from '@vantora/agents/engines.ts';
import type { JobRecord } from '@vantora/runs/jobRecord.ts';
import type { JobTable } from '@vantora/runs/jobTable.ts';
import { escapeControlTags } from '@vantora/runs/prompt/quote.ts';
import { truePath } from '@vantora/runs/sessions/sessionFiles.ts';
import type { LintResult } from '@vantora/core/lint/finding.ts';
import type { AgentJob, JobCheck, JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isAtWork, isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import {
  type Baseline,
  baselineOf,
  type CheckReading,
  hasPlayErrors,
  isUnread,
  newProblems,
  readCheckReport,
} from './checkReading.ts';
import { type CheckReport, isError } from './findings.ts';
import { lostByRestyle, readKeptFilm } from './keptFilm.ts';
import { markTurn } from './markTurn.ts';
import { checkScenes, sceneCarryOnWords } from './unusableScenes.ts';

export interface TurnCheckParts {
  table: Pick<JobTable, 'all' | 'find' | 'keep' | 'publish'>;
  /** Reads the film's code, which takes a moment. */
  lint: (project: Folder, signal: AbortSignal) => Promise<LintResult>;
  /** Reads the code and plays the film in a hidden page, which takes seconds. */
  play: (project: Folder, signal: AbortSignal, options?: { page?: ProjectPath }) => Promise<CheckReport>;
  /** Another one when a file has changed that the person does not keep out of the app's work. */
  stateOf: (project: Folder) => Promise<string>;
  /** Works on the project as it was before a request; nothing where that is not kept. */
  asBefore: <Result>(job: JobFacts, work: (folder: Folder) => Promise<Result>) => Promise<Result | undefined>;
}

interface OpenCheck {
  job: JobRecord;
  /** Where the job worked when the check began. */
  project: Folder;
  ended: AbortController;
  state: Promise<string | undefined>;
  read: Promise<Baseline>;
  /** Made only once an error turns up that `read` cannot tell anything about. */
  played?: Promise<Baseline>;
  /** The same for pages that the agent has checked by themselves. */
  pages: Map<ProjectPath, Promise<Baseline>>;
  /** The last look at what the turn has made, for as long as the files are as they were then. */
  after?: { state: string; check: JobCheck };
  /** What playing the film without an error has told besides. */
  seen?: CheckReading;
  /** The agent was sent back to work once for each; a fault that it cannot mend must not keep it for ever. */
  wentOn: Set<'scenes' | 'kept' | 'errors'>;
  /** The person has agreed to a new look, and to nothing else. */
  isRestyled?: true;
  isFinishing?: true;
}

/** The linter gave up on the film: then nothing is known of it. */
const hasGivenUp = ({ findings }: CheckReading) => findings.some(({ code = '' }) => code.startsWith('lint_'));
const rootsOf = async (folder: Folder) => [folder, await truePath(folder)];

/** Looks at the film before and after each turn, so that only what the turn broke counts against it. */
export function createTurnChecks({ asBefore, lint, play, stateOf, table }: TurnCheckParts) {
  const open = new Map<string, OpenCheck>();
  const linted = async (folder: Folder, signal: AbortSignal) => readCheckReport({ ...(await lint(folder, signal)) });

  async function baselineIn(folder: Folder, reading: CheckReading): Promise<Baseline> {
    return hasGivenUp(reading) ? { unknown: 'the check took too long' } : baselineOf(reading, await rootsOf(folder));
  }
  const unknown = (signal: AbortSignal) => (failure: unknown) => {
    if (!signal.aborted) noteError(failure, 'turnBaseline');
    return { unknown: 'it could not be checked' };
  };

  function begin(job: JobRecord) {
    const { id, projectPath: project } = job;
    const ended = new AbortController();
    const state = stateOf(project).catch(() => undefined);
    const read = state.then(async (before): Promise<Baseline> => {
      const baseline = await baselineIn(project, await linted(project, ended.signal));
      // The agent was quicker: some of these faults may be its own.
      return (await stateOf(project)) === before ? baseline : { unknown: 'the files changed meanwhile' };
    });
    open.set(id, {
      job,
      project,
      ended,
      state,
      read: read.catch(unknown(ended.signal)),
      wentOn: new Set(),
      pages: new Map(),
    });
  }

  /** The film before the turn, as the history knows it. */
  const earlier = ({ ended: { signal }, job }: OpenCheck, look: (folder: Folder) => Promise<CheckReading>) =>
    asBefore(job, async (folder) => baselineIn(folder, await look(folder))).then(
      (baseline) => baseline ?? { unknown: 'the film before the turn is not kept' },
      unknown(signal),
    );

  /** As much of the film before the turn as it takes to judge this reading. */
  async function baselineFor(entry: OpenCheck, after: CheckReading): Promise<Baseline> {
    const { signal } = entry.ended;
    if (hasPlayErrors(after))
      return (entry.played ??= earlier(entry, async (folder) => readCheckReport(await play(folder, signal))));
    if ('unknown' in (await entry.read) && after.findings.some(isError))
      entry.read = earlier(entry, (folder) => linted(folder, signal));
    return entry.read;
  }

  /** A page that plays alone has errors of its own, which the whole film does not show. */
  function pageBaseline(entry: OpenCheck, page: ProjectPath, after: CheckReading): Promise<Baseline> {
    const without: CheckReading = { findings: [], browser: 'ran' };
    if (!after.findings.some(isError)) return baselineIn(entry.project, without);
    const known = entry.pages.get(page);
    const baseline =
      known ??
      earlier(entry, async (folder) => {
        const isThere = await stat(join(folder, page)).catch(() => undefined);
        return isThere ? readCheckReport(await play(folder, entry.ended.signal, { page })) : without;
      });
    entry.pages.set(page, baseline);
    return baseline;
  }

  async function lookAfter(entry: OpenCheck): Promise<JobCheck> {
    const { projectPath: project } = entry.job;
    const { signal } = entry.ended;
    const read = await linted(project, signal);
    if (hasGivenUp(read)) return { state: 'unchecked', why: 'timed-out', cause: 'timeout' };
    const after = read.findings.some(isError) ? read : readCheckReport(await play(project, signal));
    if (after.browser === 'failed')
      return { state: 'unchecked', cause: 'browser', ...(after.deadline && { why: 'timed-out' }) };
    if (!after.findings.some(isError)) {
      entry.seen = after;
      return { state: 'checked', problems: [] };
    }
    const before = await baselineFor(entry, after);
    const problems = newProblems(before, after, await rootsOf(project));
    if (problems) return { state: 'checked', problems };
    if ('unknown' in before) return { state: 'unchecked', cause: 'no-before' };
    return { state: 'unchecked', ...(after.browser === 'skipped' && { why: 'blocked' }), cause: 'compare' };
  }

  /** Words of the film that can no longer be read since this turn. */
  async function lostWords({ ended: { signal }, job, project, seen }: OpenCheck) {
    if (!seen?.findings.some(isUnread)) return [];
    const before = await asBefore(job, async (folder) =>
      baselineOf(readCheckReport(await play(folder, signal)), await rootsOf(folder), isUnread),
    );
    return (before && newProblems(before, seen, await rootsOf(project), isUnread)) ?? [];
  }

  /** Nothing where it was called off. */
  async function check(entry: OpenCheck): Promise<JobCheck | undefined> {
    const { job, ended } = entry;
    job.check = { state: 'checking' };
    table.publish(job);
    try {
      const state = await stateOf(job.projectPath);
      if (entry.after?.state !== state) entry.after = { state, check: await lookAfter(entry) };
      return entry.after.check;
    } catch (failure) {
      if (ended.signal.aborted) return undefined;
      noteError(failure, 'turnCheck');
      return { state: 'unchecked', cause: 'threw' };
    } finally {
      delete job.check;
    }
  }

  function drop({ job, ended }: OpenCheck) {
    ended.abort(new DOMException('The turn check stopped: the turn ended.', 'AbortError'));
    open.delete(job.id);
  }

  async function finish(entry: OpenCheck) {
    const { job } = entry;
    entry.isFinishing = true;
    const found = await check(entry);
    drop(entry);
    if (found) job.check = found;
    table.keep(job);
    table.publish(job);
  }

  async function sceneWords(entry: OpenCheck): Promise<string | undefined> {
    const scenes = entry.wentOn.has('scenes') ? undefined : await checkScenes(entry.job.projectPath);
    if (!scenes?.unusable.length) return undefined;
    entry.wentOn.add('scenes');
    return sceneCarryOnWords(scenes);
  }

  async function keptWords({ isRestyled, job, wentOn }: OpenCheck): Promise<string | undefined> {
    if (!isRestyled || wentOn.has('kept')) return undefined;
    const before = await asBefore(job, readKeptFilm);
    const lost = before && lostByRestyle(before, await readKeptFilm(job.projectPath));
    if (lost) wentOn.add('kept');
    return lost;
  }

  async function errorWords(entry: OpenCheck): Promise<string | undefined> {
    const { job, wentOn } = entry;
    // Another turn, or the check of one, needs the computer more than this second look.
    const isAlone = !table
      .all()
      .some((other) => other !== job && (isAtWork(other) || other.check?.state === 'checking'));
    if (!factsOf(job.engine)?.checkedByApp || wentOn.has('errors') || !isAlone) return undefined;
    const { problems: errors = [] } = (await check(entry)) ?? {};
    const problems = errors.length ? errors : await lostWords(entry);
    if (problems.length) job.notice = "The app's check found a problem this change brought in; the agent is fixing it.";
    table.publish(job);
    if (!problems.length) return undefined;
    wentOn.add('errors');
    return [
      'The app checked the video after your turn and found errors your change brought in:',
      ...problems.map(({ message, where }) =>
        escapeControlTags(`- ${message}${where ? ` (${where})` : ''}`.replaceAll('\n', ' ')),
      ),
      'Fix each one, then take a still of the moment you changed with vantora snapshot and look at it before you reply.',
    ].join('\n');
  }

  return {
    /** Words for an agent that has broken something and does not know it. */
    async afterTurn(job: JobRecord): Promise<string | undefined> {
      const entry = open.get(job.id);
      if (job.kind !== 'run' || !entry) return undefined;
      try {
        if ((await stateOf(job.projectPath)) === (await entry.state)) return undefined;
        return (await sceneWords(entry)) ?? (await keptWords(entry)) ?? (await errorWords(entry));
      } catch (failure) {
        noteError(failure, 'checkCarryOn');
        return undefined;
      }
    },
    /** The turn gives the film a new look: words, timing and media stay. */
    restyles(job: string) {
      const entry = open.get(job);
      if (entry) entry.isRestyled = true;
    },
    /** Hears of every change of a job. */
    follow(shown: AgentJob) {
      const before = open.get(shown.id);
      if (before && before.project !== shown.projectPath) drop(before); // its agent has opened another project
      const [entry, job] = [open.get(shown.id), table.find(shown.id)];
      if (!entry && job && isAtWork(job) && (job.kind === 'run' || job.kind === 'comment')) {
        // The next turn changes the film under the eyes of a check that still plays it.
        for (const other of open.values())
          if (other.isFinishing && other.job.projectPath === job.projectPath) drop(other);
        begin(job);
      }
      if (!entry || entry.isFinishing || isLive(shown)) return;
      if (shown.status === 'done' && shown.changedFiles?.length) void finish(entry);
      else drop(entry);
    },
    /**
     * Says of each error of an agent's own check whether its turn has brought it in. `page`: it was of that page alone.
     */
    async mark(id: string | undefined, report: CheckReport, page?: ProjectPath): Promise<CheckReport> {
      const entry = open.get(id ?? '');
      if (!entry) return markTurn({ unknown: 'different turn' }, report, []);
      const after = readCheckReport(report);
      const baseline = await (page === undefined ? baselineFor(entry, after) : pageBaseline(entry, page, after));
      return markTurn(baseline, report, await rootsOf(entry.job.projectPath));
    },
    end() {
      for (const entry of open.values()) drop(entry);
    },
  };
}

export type TurnChecks = ReturnType<typeof createTurnChecks>;
