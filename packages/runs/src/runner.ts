import { isAtWork, isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';

import { worksByKey } from '@vantora/agents/checks/signInChecks.ts';
import type { CustomEngine } from '@vantora/agents/customEngine.ts';
import { isEngine } from '@vantora/agents/engines.ts';
import { codexPaysBy } from '@vantora/agents/environment/agentHomes.ts';
import type { Harness } from '@vantora/agents/harness/modProfile.ts';
import { LaunchRefusal } from '@vantora/agents/launch/launch.ts';
import { createProgramFeatures } from '@vantora/agents/launch/programFeatures.ts';
import { createLimitHold } from '@vantora/agents/limits/limitHold.ts';
import type { AgentUpdates } from '@vantora/agents/setup/agentUpdates.ts';
import type { GuideService, RunGuides } from '@vantora/agents/skills/runGuides.ts';
import { type AttemptEnd, type AttemptParts, runAttempt } from './attempt.ts';
import { classifyFailure, hiddenFailure, launchFailure } from './classifyFailure.ts';
import { conversationOf } from './conversation.ts';
import { markEnded } from './foldEvent.ts';
import type { JobRecord } from './jobRecord.ts';
import type { JobTable } from './jobTable.ts';
import { type WaitParts, createLaunchWaits, unlessStopped } from './launchWaits.ts';
import { endLeftovers } from './leftovers.ts';
import { type Tried, type Turn, nextTry, noteApplied } from './nextTry.ts';
import { markAllTold, takeUntold } from './offerSteers.ts';
import { type RunTools, planTurn } from './planTurn.ts';
import { continuePrompt, resumePrompt } from './prompt/buildPrompt.ts';
import { type PromptParts, composeRunPrompt } from './prompt/composeRunPrompt.ts';
import { settlePicks } from './requests/inspirationPicks.ts';
import { type PlaceParts, createRunPlaces } from './runPlace.ts';
import { timedWait } from './usage/startClock.ts';

/** What the runner needs of the app. Without the optional ones a run does without. */
export interface RunnerHost
  extends Omit<WaitParts, 'publish' | 'jobs'>, PlaceParts, Pick<AttemptParts, 'heard' | 'watch'> {
  /** The variables of an agent at work: the person's shell, the account, who pays, the app's tools, git. */
  environment: (engine: string, project: Folder) => Promise<NodeJS.ProcessEnv>;
  /** Those of the person's own terminal, where an agent may work for another account than here. */
  terminal?: () => Promise<NodeJS.ProcessEnv>;
  /** Settles when the app is ready for runs; a `Refusal` keeps the run from starting. */
  ready?: (job: JobRecord) => Promise<void>;
  tools?: RunTools;
  guides?: Pick<GuideService, 'forRun'>;
  updates?: Pick<AgentUpdates, 'raise' | 'use'>;
  harness?: Harness;
  contextFor?: PromptParts['contextFor'];
  /** Settles when the folders that an agent will read are fit for it; its first words wait for that. */
  checkFolders?: (job: JobRecord) => Promise<void>;
  /** Looks at what an agent has done; words with which it goes on in the same job. */
  afterTurn?: (job: JobRecord) => Promise<string | undefined>;
  /** Whether the project holds no film yet. */
  isBlank?: (project: Folder) => Promise<boolean>;
  /** The program of an agent that the person has added; nothing for one that they have taken away. */
  ownProgram?: (engine: string) => Promise<CustomEngine | undefined>;
}

interface RunnerParts extends RunnerHost, AttemptParts, Pick<WaitParts, 'jobs'>, Pick<JobTable, 'transfer'> {
  /** What the app had to tell a chat while no agent worked in it. */
  takeHeldNotes: (job: JobRecord) => string[];
  /** The job has its end, which nobody has been told yet. */
  onSettled: (job: JobRecord) => void;
}

const lostConversation = 'The agent no longer had this conversation, so it began anew from what the chat shows.';

type Outcome = { message: string } | { failure: RunFailure };

/** Takes a job whose turn has come to its end, whatever happens on the way. */
export function createRunner(parts: RunnerParts) {
  const { chats, environment, harness, publish, tools, updates } = parts;
  const enter = createRunPlaces(parts, parts.transfer);
  const waits = createLaunchWaits(parts);
  const programs = createProgramFeatures();
  const limits = createLimitHold();

  async function run(job: JobRecord): Promise<void> {
    job.ranAt ??= Date.now();
    job.activity = 'Starting';
    publish(job);
    const { signal } = job.own.stopping;
    let leave: (() => Promise<JobRecord[]>) | undefined;
    let outcome: Outcome;
    try {
      if (parts.ready) await unlessStopped(parts.ready(job), signal);
      // Requests that follow from an earlier one, or are taken up after a new start, name their agent alone.
      if (!isEngine(job.engine)) job.own.request.program ??= await ownProgram(job.engine);
      const access = (job.access = await waits.access(job));
      await waits.projectCode(job);
      await timedWait(job, 'setup', () => raise(job));
      await waits.untilFree(job);
      const wasBlank = await parts.isBlank?.(job.projectPath);
      leave = await enter(job, access);
      outcome = await runTurns(job, access);
      await settlePicks(job, 'message' in outcome);
      const isFirstFilm = wasBlank && !job.movedFrom && 'message' in outcome;
      if (isFirstFilm && !(await parts.isBlank?.(job.projectPath))) job.video = true;
    } catch (failure) {
      if (!signal.aborted && !(failure instanceof Refusal)) noteError(failure, 'runLaunch');
      outcome = { failure: launchFailure(job, failure) };
    }
    job.own.agent.isDone = true;
    const known = new Set(await leave?.());
    if (leave) await clearAway(job);
    // One that was stopped meanwhile has its end already.
    if (isLive(job)) {
      settle(job, outcome);
      parts.onSettled(job);
    }
    for (const changed of known.add(job)) {
      parts.log.record(changed);
      publish(changed);
    }
  }

  /** Without a notice of its own the job shows again what it showed before. */
  function tell(job: JobRecord) {
    const { notice: before } = job;
    return (notice = before) => publish(Object.assign(job, { notice }));
  }

  /** `blamed`: the agent itself has said that it is too old. Answers whether it was updated. */
  async function raise(job: JobRecord, blamed = false): Promise<boolean> {
    const raising = updates?.raise(job.engine, tell(job), { blamed });
    const raised = raising && (await unlessStopped(raising, job.own.stopping.signal));
    if (!raised || 'version' in raised) return Boolean(raised);
    const { message, ...facts } = raised;
    throw new LaunchRefusal(message, { kind: blamed ? 'below-floor' : 'too-old', ...facts });
  }

  /** Another run of the project may still need what looks forgotten. */
  async function clearAway(ended: JobRecord) {
    for (const project of placesOf(ended)) {
      if (parts.jobs().some((job) => job.id !== ended.id && isAtWork(job) && placesOf(job).includes(project))) continue;
      const kinds = await endLeftovers(project, ended.ranAt ?? Date.now()).catch(noted('leftovers', []));
      for (const kind of kinds) track('leftover_ended', { kind });
    }
  }

  /** Without them an agent still has its standing instructions. */
  async function guidesFor(job: JobRecord): Promise<RunGuides | undefined> {
    return job.kind === 'onboarding' ? undefined : parts.guides?.forRun(job).catch(noted('runGuides', undefined));
  }

  async function ownProgram(engine: string): Promise<CustomEngine> {
    const program = await parts.ownProgram?.(engine);
    if (program) return program;
    throw new Refusal('This agent is not in your list any more. Choose another one, then send the request again.');
  }

  const environmentOf = ({ engine, projectPath }: JobRecord) => environment(engine, projectPath);

  /** Turn after turn, until the agent is done with the request and every correction to it. */
  async function runTurns(job: JobRecord, access: 'auto' | 'full'): Promise<Outcome> {
    const { engine } = job;
    const { signal } = job.own.stopping;
    const gathered = Promise.all([
      timedWait(job, 'skills', () => guidesFor(job)),
      timedWait(job, 'signin', () => environmentOf(job)),
    ]);
    const [guides, env] = await unlessStopped(gathered, signal);
    const held = job.signInRetried ? undefined : await limits.heldFailure(job, env);
    if (held) return { failure: held };
    const tried: Tried = new Set();
    const anew = () => firstTurn(job, guides, true);
    const lacks = (features: object) => programs.noteRefused(engine, env, features);

    async function attempt(turn: Turn): Promise<AttemptEnd> {
      const release = await updates?.use(engine, { signal, notice: tell(job) });
      try {
        const features = await unlessStopped(
          timedWait(job, 'arguments', () => programs.of(engine, env)),
          signal,
        );
        if (job.own.request.isCurrent && !job.own.conversation.isHeld && !(await job.own.request.isCurrent())) {
          throw new LaunchRefusal('This paid completion is stale.', { kind: 'cancelled' });
        }
        const facts = { env, access, signal, guides, tools, features, harness };
        const plan = planTurn(job, { ...turn, ...facts, agyAcceptEdits: tried.has('edits-only') });
        const end = await runAttempt(job, plan, parts);
        if (!end.failed) job.rules = plan.rules;
        return end;
      } finally {
        release?.();
      }
    }

    for (let next = await firstTurn(job, guides); ;) {
      signal.throwIfAborted();
      const end = await attempt(next);
      signal.throwIfAborted();
      const failure = hiddenFailure(end, access);
      const more = end.failed
        ? await nextTry(job, end, { tried, publish, anew, lacks, renew: () => raise(job, true) })
        : !failure && (untoldTurn(job) ?? (await foundAfter(job)) ?? untoldTurn(job));
      signal.throwIfAborted();
      if (more) {
        next = more;
        continue;
      }
      job.own.agent.isDone = true;
      noteApplied(job, end.said ?? {});
      const byKey = end.failed && (await worksByKey(engine, env));
      const codexPays = end.failed && engine === 'codex' ? await codexPaysBy(env) : undefined;
      const why = end.failed ? classifyFailure({ ...end, byKey, codexPays }) : failure;
      if (why?.kind === 'failed' && tried.has('anew')) job.notice ??= lostConversation;
      await limits.note(job, why, env);
      return why ? { failure: why } : { message: end.reply };
    }
  }

  async function foundAfter(job: JobRecord): Promise<Turn | undefined> {
    const prompt = job.sessionId && (await parts.afterTurn?.(job));
    return prompt ? { prompt, resume: job.sessionId } : undefined;
  }

  async function firstTurn(job: JobRecord, guides: RunGuides | undefined, lost = false): Promise<Turn> {
    const conversation = conversationOf(job, parts.jobs(), { anew: lost || job.fresh === true });
    const { resume } = conversation;
    job.rules = conversation.rules;
    const { contextFor, terminal = () => environmentOf(job) } = parts;
    const compose = () => composeRunPrompt(job, { conversation, guides, jobs: parts.jobs(), terminal, contextFor });
    // A run that goes on is given no new prompt; what lies in its folders may be new all the same.
    const composed = (resume && job.own.request.prompt) || compose();
    const [prompt] = await Promise.all([composed, parts.checkFolders?.(job)]);
    job.own.telling.notes = [...parts.takeHeldNotes(job), ...job.own.telling.notes];
    markAllTold(job);
    return { prompt: [prompt, ...job.own.telling.notes].join('\n\n'), resume };
  }

  /** Starts the project's chat process as the next request of the chat would; of other agents, asks what they can do. */
  async function warm(next: JobRecord): Promise<void> {
    const { engine, projectPath: project } = next;
    const release = await updates?.use(engine);
    try {
      const [env, access, guides] = await Promise.all([environmentOf(next), parts.access(), guidesFor(next)]);
      const features = await programs.of(engine, env);
      const { resume } = conversationOf(next, parts.jobs());
      const { signal } = next.own.stopping;
      const facts = { env, access, guides, tools, features, harness, prompt: '', resume, signal };
      const { inChat, spawn, terms } = planTurn(next, facts);
      if (inChat) await chats.warm({ project, terms, plan: spawn, session: resume });
    } finally {
      release?.();
    }
  }

  return { run, warm };
}

/** The shell of a turn that has moved still stands in its first project. */
const placesOf = ({ projectPath, movedFrom }: JobRecord) => (movedFrom ? [projectPath, movedFrom] : [projectPath]);

function noted<Other>(place: string, other: Other) {
  return (failure: unknown): Other => {
    noteError(failure, place);
    return other;
  };
}

/** Corrections and notes that the agent did not take up while it worked are its next turn. */
function untoldTurn(job: JobRecord): Turn | undefined {
  const { corrections = [], notes = [] } = takeUntold(job) ?? {};
  if (!corrections.length && !notes.length) return undefined;
  // An agent without a memory is told the request once more.
  const words = job.sessionId
    ? corrections.length && resumePrompt(corrections)
    : continuePrompt(job.instruction, job.steers);
  return { prompt: [words, ...notes].filter(Boolean).join('\n\n'), resume: job.sessionId };
}

function settle(job: JobRecord, outcome: Outcome) {
  if ('failure' in outcome) {
    const { failure } = outcome;
    const isStale = failure.kind === 'cancelled';
    job.status = isStale ? 'cancelled' : 'failed';
    job.failure = isStale ? { ...failure, message: 'Stopped.' } : failure;
    job.message = failure.message;
  } else {
    job.status = 'done';
    job.message = outcome.message;
  }
  markEnded(job, Date.now());
}
