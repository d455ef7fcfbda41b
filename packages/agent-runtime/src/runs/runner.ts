/*
 * Carries a job from its start to its settled end. `run` joins the project's history window, lets
 * `runTurns` plan and run one attempt after another, then leaves the window, clears away
 * leftovers, settles the job, and at last records and publishes it. The job record is the shared
 * state, so its counters and its liveness are read again after waits. What joining or the turns
 * throw becomes a failure of the job, and the outcome is held back as a function until the changed
 * files are known.
 */
import { isAtWork, isLive } from '@vantora/studio-contracts/jobs/jobState.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { dirname, join } from 'node:path';

import { engineLabel, factsOf } from '../agents/engines.ts';
import type { AgentEnvironment } from '../agents/environment/agentEnvironment.ts';
import type { TooOld } from '../agents/setup/agentUpdates.ts';
import type { GuideService, RunGuides } from '../agents/skills/runGuides.ts';
import type { ChatProcesses } from '../agents/processes/chatProcesses.ts';
import { type AttemptEnd, runAttempt } from './attempt.ts';
import { classifyFailure } from './classifyFailure.ts';
import { conversationOf, pickedUpNotice } from './conversation.ts';
import { markEnded } from './foldEvent.ts';
import type { JobLog } from './jobLog.ts';
import type { JobRecord } from './jobRecord.ts';
import { type RunTools, type TurnFacts, planTurn } from './planTurn.ts';
import {
  buildPrompt,
  continuePrompt,
  conversationText,
  correction,
  replacedNote,
  resumePrompt,
} from './prompt/buildPrompt.ts';
import { projectSummary } from './prompt/projectSummary.ts';
import { endLeftovers } from './leftovers.ts';
import { type Tried, type Turn, nextTry } from './nextTry.ts';
import { attachedFiles, runFolders } from './runFolders.ts';
import { type RunHistory, createRunWindows } from './runWindows.ts';

export interface RunnerParts {
  environment: Pick<AgentEnvironment, 'get'>;
  chats: ChatProcesses;
  history: RunHistory;
  /** Adds in whose name an agent works, and who pays. */
  terms?: (engine: string, env: NodeJS.ProcessEnv) => Promise<NodeJS.ProcessEnv>;
  /** What the person allows agents to do without asking. */
  access: () => Promise<'auto' | 'full'>;
  /** The project came from somebody else. */
  isForeign?: (project: Folder) => Promise<boolean>;
  tools?: RunTools;
  guides?: Pick<GuideService, 'forRun'>;
  /** Makes the agent new enough; answers why that did not work. */
  raise?: (engine: string, notice: (words: string | undefined) => void) => Promise<TooOld | undefined>;
  heard?: (engine: string, line: string) => void;
  /** Looks at what an agent has done; words with which it goes on in the same job. */
  afterTurn?: (job: JobRecord) => Promise<string | undefined>;
  /** All jobs in the order in which they were sent. */
  jobs: () => JobRecord[];
  log: Pick<JobLog, 'record'>;
  publish: (job: JobRecord) => void;
  publishSoon: (job: JobRecord) => void;
}

interface FirstTurn {
  guides?: RunGuides;
  /** The agent has lost its conversation. */
  anew?: boolean;
}

const firstActivity = 'Starting';

/** Takes a job whose turn has come to its end, whatever happens on the way. */
export function createRunner(parts: RunnerParts) {
  const { chats, environment, publish } = parts;
  const windows = createRunWindows(parts.history, engineLabel);

  async function run(job: JobRecord): Promise<void> {
    job.ranAt ??= Date.now();
    job.activity = firstActivity;
    publish(job);
    let leave: (() => Promise<JobRecord[]>) | undefined;
    let end: () => void;
    try {
      // The state must be noted before an agent starts. When that fails, `leave` stays empty, no
      // turn runs, and the failure is named 'no-restore-point'.
      leave = await windows.join(job);
      end = await runTurns(job);
    } catch (failure) {
      const kind = leave ? 'failed' : 'no-restore-point';
      end = () => settle(job, { failure: launchFailure(job, failure, kind) });
    }
    // While another run shares the window this answers an empty list. With A and B at work and A
    // done first, A gets nothing, and B gets both A and B if a file has changed, which is why jobs
    // other than this one are published below.
    const known = new Set((await leave?.().catch(noHistory)) ?? []);
    // Asked before `end`, which itself takes the job out of the live ones. A job that was stopped
    // meanwhile is recorded here only if the history answers it.
    const stopped = !isLive(job);
    await clearAway(job);
    end();
    if (!stopped) known.add(job);
    for (const changed of known) {
      parts.log.record(changed);
      publish(changed);
    }
  }

  /** Another run of the project may still need what looks forgotten. */
  async function clearAway({ id, projectPath, ranAt = Date.now() }: JobRecord) {
    const isAlone = !parts.jobs().some((job) => job.id !== id && job.projectPath === projectPath && isAtWork(job));
    // A failure is only noted: if it were thrown, `end` would not run and the job would stay live.
    if (isAlone) await endLeftovers(projectPath, ranAt).catch((failure: unknown) => noteError(failure, 'leftovers'));
  }

  /** Without them an agent still has its standing instructions. */
  async function guidesFor(job: JobRecord): Promise<RunGuides | undefined> {
    if (job.kind === 'onboarding') return undefined;
    return parts.guides?.forRun(job).catch((failure: unknown) => {
      noteError(failure, 'runGuides');
      return undefined;
    });
  }

  /** Turn after turn, until the agent is done with the request and every correction to it. */
  async function runTurns(job: JobRecord): Promise<() => void> {
    const { signal } = job._stop;
    const access = await accessFor(job);
    const tooOld = await parts.raise?.(job.engine, (notice) => {
      job.notice = notice;
      publish(job);
    });
    if (tooOld) {
      const failure = { kind: 'below-floor', engine: job.engine, stage: 'launch', notTaken: true, ...tooOld } as const;
      return () => settle(job, { failure });
    }
    // Lives as long as the loop below: `nextTry` marks each remedy in it, so the same failure
    // can't bring turns without end.
    const tried: Tried = {};
    const guides = await guidesFor(job);
    let next = await firstTurn(job, { guides });
    for (;;) {
      // A stop may have come during one of the waits. Throwing leads to `run`, where `settle`
      // leaves a job that has already ended alone.
      signal.throwIfAborted();
      const env = await environmentOf(job);
      const facts: TurnFacts = {
        ...next,
        env,
        access,
        guides,
        tools: parts.tools,
        withoutThinking: tried.withoutThinking,
      };
      const end = await runAttempt(job, planTurn(job, facts), parts);
      signal.throwIfAborted();
      // Corrections go before what `afterTurn` finds, and are looked for again since one may
      // arrive while that is awaited. A failed turn asks `nextTry` alone.
      const more = end.failed
        ? await nextTry(job, end, { tried, publish, anew: () => firstTurn(job, { guides, anew: true }) })
        : (lateCorrections(job) ?? (await foundAfter(job)) ?? lateCorrections(job));
      signal.throwIfAborted();
      if (!more) {
        // After a good turn nothing is awaited between the last look for corrections and this
        // mark, so none can slip in unseen.
        job._answered = true;
        return () => settle(job, outcomeOf(job, end));
      }
      next = more;
    }
  }

  // Only an agent with a conversation can go on from a few words. The loop sets no limit for this,
  // so `afterTurn` must at some point answer nothing or an empty text.
  async function foundAfter(job: JobRecord): Promise<Turn | undefined> {
    const prompt = job.sessionId && (await parts.afterTurn?.(job));
    return prompt ? { prompt, resume: job.sessionId } : undefined;
  }

  /**
   * Git looks at nothing above the project, and not at all into one from somebody else: a repository's own settings can
   * name programs that any git command starts.
   */
  async function environmentOf({ engine, projectPath }: JobRecord): Promise<NodeJS.ProcessEnv> {
    const [shared, isForeign] = await Promise.all([environment.get(), parts.isForeign?.(projectPath)]);
    const env = (await parts.terms?.(engine, shared)) ?? shared;
    const noGit = isForeign && { GIT_DIR: join(projectPath, '.vantora', 'no-git') };
    // The Git variables come last, so they win over inherited ones. For a project in /films/one
    // the ceiling is /films: Git may look in the project and no higher.
    return { ...env, GIT_CEILING_DIRECTORIES: dirname(projectPath), ...noGit };
  }

  async function accessFor(job: JobRecord): Promise<'auto' | 'full'> {
    const access = await parts.access();
    if (access !== 'full' && factsOf(job.engine)?.fullAccessOnly) {
      throw new NeedsFullAccess(
        `${engineLabel(job.engine)} works only with full access. Allow it in Settings, or choose another agent.`,
      );
    }
    return access;
  }

  async function firstTurn(job: JobRecord, { anew = false, guides }: FirstTurn): Promise<Turn> {
    const { resume, heard, from } = conversationOf(job, parts.jobs(), { anew });
    const notice = pickedUpNotice(from, job.engine);
    if (notice) job.notice = notice;
    // `buildPrompt` gets the whole job with its corrections so far. Counting them as told keeps
    // `lateCorrections` from sending them again.
    job._steersOffered = job.steers?.length ?? 0;
    job.steersDelivered = job._steersOffered;
    if (job._prompt && resume) return { prompt: job._prompt, resume };
    const { readOnlyDirs } = runFolders(job.projectPath, job.attachments);
    const prompt = buildPrompt(job.instruction, {
      ...job,
      steerPlayheads: job._steerPlayheads,
      files: attachedFiles(job.attachments),
      readOnly: readOnlyDirs.filter((folder) => !folder.startsWith(job.projectPath)),
      guides: guides?.picked,
      earlier: conversationText(heard, engineLabel),
      project: resume ? '' : await projectSummary(job.projectPath),
    });
    const { replaces = [] } = job;
    // The note counts all replaced requests but quotes the first alone: three ids give the number
    // 3 and the words of `replaces[0]`, or no words when that job is not in the list.
    const edited = parts.jobs().find(({ id }) => id === replaces[0]);
    const note = replaces.length ? `\n\n${replacedNote(replaces.length, edited?.ask || edited?.instruction)}` : '';
    return { prompt: prompt + note, resume };
  }

  /** Starts the project's chat process as the next request of the chat would. */
  async function warm(next: JobRecord): Promise<void> {
    const { resume } = conversationOf(next, parts.jobs());
    // The same sources as in a real turn, so that `terms` can come out equal; the empty prompt has
    // no part in it. Access is read without the check of `accessFor`, so nothing is refused for it
    // here.
    const [env, access, guides] = await Promise.all([environmentOf(next), parts.access(), guidesFor(next)]);
    const { inChat, spawn, terms } = planTurn(next, { env, access, guides, tools: parts.tools, prompt: '', resume });
    if (inChat) await chats.warm({ project: next.projectPath, terms, plan: spawn, ...(resume && { session: resume }) });
  }

  return { run, warm };
}

function outcomeOf({ engine }: JobRecord, end: AttemptEnd) {
  return end.failed ? { failure: classifyFailure({ ...end, engine }) } : { message: end.reply };
}

function noHistory(failure: unknown) {
  noteError(failure, 'runHistory');
  return [];
}

class NeedsFullAccess extends Error {}

/** Corrections that the agent did not take up while it worked are its next turn. */
function lateCorrections(job: JobRecord): Turn | undefined {
  const { steers = [], steersDelivered: given = 0 } = job;
  if (given >= steers.length) return undefined;
  // With three corrections and one delivered, places 1 and 2 are left. The index is shifted by
  // `given` so that each keeps its own playhead.
  const words = steers.slice(given).map((text, index) => correction(text, job._steerPlayheads?.[given + index]));
  job._steersOffered = job.steersDelivered = steers.length;
  // An agent without a memory is told the request once more.
  if (!job.sessionId) return { prompt: continuePrompt(job.instruction, steers) };
  return { prompt: resumePrompt(words), resume: job.sessionId };
}

function launchFailure(job: JobRecord, failure: unknown, kind: string): RunFailure {
  const { engine } = job;
  const { name, message, code } = failure as NodeJS.ErrnoException;
  if (failure instanceof NeedsFullAccess) {
    return { kind: 'needs-full-access', engine, message, needsFullAccess: true, notTaken: true, stage: 'launch' };
  }
  if (code === 'ENOSPC' || code === 'EDQUOT') {
    return {
      kind: 'disk',
      engine,
      message: 'The disk is full. Free some space and send the request again.',
      notTaken: true,
      stage: 'launch',
    };
  }
  if (!job._stop.signal.aborted && name !== 'Refusal') noteError(failure, 'runLaunch');
  // A code marks a system error, whose bare text gets the agent's name in front; other messages
  // stand as they are. `notTaken` is left out once the agent has held the request.
  const sentence = code ? `${engineLabel(engine)} could not be started: ${message}` : message;
  return { kind, engine, message: sentence, stage: 'launch', ...(!job._requestHeld && { notTaken: true }) };
}

/** A job that was stopped meanwhile has its end already. */
function settle(job: JobRecord, { message, failure }: { message?: string; failure?: RunFailure }) {
  // The first end stands: without this, the abort that a stop raises would turn a stopped job into
  // a failed one.
  if (!isLive(job)) return;
  job.status = failure ? 'failed' : 'done';
  if (failure) job.failure = failure;
  job.message = failure?.message ?? message;
  markEnded(job, Date.now());
}
