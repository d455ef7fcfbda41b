/*
 * Turns the life of a job into usage events: one when it starts work, one when it ends, and later
 * ones for its check and for a stop that took time. Either watch or follow begins the count,
 * whichever comes first, and enters it in two shared maps: running, by id, until the end, and
 * figures, by job record, which outlives the run. Lines and events of the agent reach the counts
 * through watch, while follow compares the job's state with the maps and so decides when to
 * finish. Fields that are known only later go to the event as promises.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isAtWork, isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import type { RunEvent } from '@vantora/studio-contracts/runs/runEvent.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { answerWithin } from '@vantora/system/lifecycle/answerWithin.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { factsOf } from '@vantora/agents/engines.ts';
import { parseObject } from '@vantora/agents/parsers/parser.ts';
import { factsOfLine } from '@vantora/agents/parsers/runFacts.ts';
import { randomUUID } from 'node:crypto';

import type { JobRecord } from '../jobRecord.ts';
import { isStaleRead, staleBy } from '../runMarks.ts';
import type { TurnWatch } from '../turnWatch.ts';
import { failureFields } from './failureFields.ts';
import { createHeldEvents } from './heldEvents.ts';
import { addTokens, createModelCalls, type Tokens, tokensOfLine } from './modelCalls.ts';
import { agentOf, checkOutcome, mcpServersField, runUsageFields, runWaitingOn } from './runFields.ts';
import { type CpuReader, measureLoad } from './runLoad.ts';
import { runtimeWarnings } from './runtimeWarnings.ts';
import { scrubbedCode, scrubbedMessage } from './scrubbed.ts';
import { countedName, createToolTally } from './toolTally.ts';
import { workflowField } from './workflow.ts';

export interface TelemetryParts {
  find: (id: string) => JobRecord | undefined;
  appSkills: () => Promise<string[]>;
  readCpu: CpuReader;
  /** Another value when another person has signed in. */
  account?: () => unknown;
  /** The person has allowed reports to carry words of programs. */
  mayTellWords?: () => boolean;
  /** What other concerns know of a project: the way of working that it was begun with, the lesson that it is. */
  markedAs?: (project: Folder) => Promise<string | undefined>;
  lessonOf?: (project: Folder) => string | undefined;
}

/** What is counted of one job, over all its turns. */
interface Counted {
  tally: ReturnType<typeof createToolTally>;
  models: ReturnType<typeof createModelCalls>;
  load: ReturnType<typeof measureLoad>;
  tokens?: Tokens;
  /** Why the agent's own program would not run a command, by call. */
  denials: Map<string, string>;
  /**
   * Settles the list of servers that the start event waits for. A promise settles once, so calls
   * after the first do nothing.
   */
  serversKnown: (servers?: { name: string }[]) => void;
}

/**
 * Limit on how long the start event waits for the list of servers.
 */
const serversWaitMs = 10_000;

/** How runs went, in numbers: one event when a run begins, one when it ends, and what follows that. */
export function createRunTelemetry({ account = () => '', ...parts }: TelemetryParts) {
  const events = createHeldEvents();
  const running = new Map<string, Counted>();
  /** Ended jobs of which one more thing is to be told. */
  const checking = new Map<string, Epoch>();
  // Cancelled jobs whose stop has not been told yet.
  const stopping = new Set<string>();
  // Held weakly, so counts stay readable after the run for as long as the record is in use, and
  // need no deletion.
  const figures = new WeakMap<JobRecord, Counted>();
  const fieldsOf = (job: JobRecord) => ({ ...runUsageFields(job), lesson: parts.lessonOf?.(job.projectPath) });

  // Callers look into figures first; the entry made here is what keeps a record from being begun
  // twice.
  function begin(job: JobRecord): Counted {
    job.runId ??= randomUUID();
    let skills: string[] = [];
    // The tally reads the list through a closure and so sees names that arrive later. Until then,
    // and for good if the read fails, the list is empty and a loaded skill counts among the
    // others.
    void parts.appSkills().then((names) => (skills = names), ignore);
    const tally = createToolTally(job.engine, () => skills);
    const counted: Counted = {
      tally,
      models: createModelCalls(),
      load: measureLoad(parts.readCpu),
      denials: new Map(),
      serversKnown: ignore,
    };
    // The executor runs at once, so serversKnown is already the real settle function on the next
    // line.
    const servers = new Promise<{ name: string }[] | undefined>((settle) => (counted.serversKnown = settle));
    // Without this, a job that will never tell its servers would hold its start event for the full
    // ten seconds.
    if (!factsOf(job.engine)?.tellsServers || job.kind === 'onboarding') counted.serversKnown();
    running.set(job.id, counted);
    figures.set(job, counted);
    // A job without ranAt counts as running from now. With startedAt 1000, sentAt 900 and ranAt
    // 1400, the queue wait is 400 and send to start is 500; a sentAt later than ranAt gives 0.
    const { ranAt = Date.now(), startedAt } = job;
    const { sentAt } = job.own.request;
    events.track(
      'desktop_run_started',
      { ...fieldsOf(job), queue_wait_ms: ranAt - startedAt, send_to_start_ms: sentAt && Math.max(0, ranAt - sentAt) },
      answerWithin(servers, serversWaitMs).then((known) => known && mcpServersField(known)),
      workflowField(job.projectPath, parts.markedAs),
    );
    return counted;
  }

  function finish(job: JobRecord, { load, models, serversKnown, tally, tokens }: Counted) {
    const { failure, id, kind, status } = job;
    // Leaving the map is what keeps a further change of the ended job from finishing it again.
    running.delete(id);
    // A run can end before its servers were told; its start event then stops waiting.
    serversKnown();
    const common = fieldsOf(job);
    // A wait of { signin: 120 } becomes wait_signin_ms: 120.
    const waits = Object.entries(job.own.startWaits).map(([name, ms]) => [`wait_${name}_ms`, ms] as const);
    // The sum read from output lines wins; what the agent itself said counts only when there is no
    // such sum.
    const used = tokens ?? job.own.agent.said?.usage;
    // Any status besides done and failed is told as stopped. Without a duration the load is
    // measured over 0 ms, which leaves both processor shares undefined.
    events.track(
      `desktop_run_${status === 'done' ? 'finished' : status === 'failed' ? 'failed' : 'stopped'}`,
      {
        ...common,
        ...runWaitingOn(job),
        ...tally.fields(),
        ...tally.timings(Date.now()),
        ...models.fields(used),
        llm_input_tokens: used?.input,
        llm_output_tokens: used?.output,
        ...Object.fromEntries(waits),
        features: job.own.agent.features,
        skills_named: job.own.conversation.skillsNamed?.length,
        failure: failure?.kind,
        failure_kind: failure?.failureKind,
        stopped_by: job.own.stopped?.by,
      },
      load.end(common.duration_ms ?? 0),
      workflowField(job.projectPath, parts.markedAs),
      ...(status === 'failed' ? [failureFields(job)] : []),
    );
    // A run that waits for the agent's sign-in has not been tried yet.
    if (
      kind === 'run' &&
      status !== 'cancelled' &&
      failure?.kind !== 'signed-out' &&
      common.duration_ms !== undefined
    ) {
      // Cancelled runs are excluded above, so whatever is not done is rejected.
      const outcome = status === 'done' ? 'resolved' : 'rejected';
      events.track('desktop.operation', { operation: 'agent', outcome, duration_ms: common.duration_ms });
    }
    // The time that a stop took may arrive with a later change, so afterEnd tells it then.
    if (status === 'cancelled') stopping.add(id);
  }

  // Runs on each change after the end, so both events hang on a delete that succeeds only while
  // the entry is still there.
  function afterEnd(job: JobRecord) {
    const { check, id, runId: run_id } = job;
    const since = checking.get(id);
    // Keeps the first time seen while the check goes on. A check seen from 10,000 to 12,600 ms is
    // told as took_s 3.
    if (check?.state === 'checking') checking.set(id, since ?? Date.now());
    else if (since !== undefined && checking.delete(id))
      events.track('desktop_turn_checked', {
        run_id,
        ...checkOutcome(job),
        took_s: Math.round((Date.now() - since) / 1000),
      });
    const { stopped } = job.own;
    if (stopped?.tookMs !== undefined && stopping.delete(id)) {
      const told = { stopped_by: stopped.by, stop_ms: stopped.tookMs, forced: stopped.isForced === true };
      events.track('desktop_run_stop_exited', { run_id, ...told });
    }
  }

  function hear(job: JobRecord, { denials, models, tally }: Counted, event: RunEvent) {
    const now = Date.now();
    if (event.type === 'model-call') models.begin(event, now);
    else if (event.type === 'model-call-end') models.end(event.id, now);
    noteBlockedCommand(event, denials);
    // Gives a call only for a command-end that closes an open one, so a repeated end is not
    // reported twice.
    const ended = tally.hear(event, now);
    if (event.type !== 'command-end' || !event.failed || !ended || ended.refused || !isLive(job)) return;
    const told = { tool: countedName(ended.name), engine: agentOf(job.engine), surface: 'engine' };
    // A stale read is named as such whatever its exit code; an exit code of 0, or none, becomes
    // error.
    const how = isStaleRead(event.output) ? 'stale-read' : event.exitCode ? 'exit' : 'error';
    const run = { run_id: job.runId, job_id: job.own.logged.id ?? job.id };
    // What a command prints may be the person's own text.
    const mayTell = ended.name !== 'Bash' && parts.mayTellWords?.();
    events.track('desktop_tool_failed', {
      ...{ ...told, ...run, how, exit_code: event.exitCode },
      ...(how === 'stale-read' && { changed: staleBy(job, event.id) }),
      ...(mayTell && { text: scrubbedMessage(event.output) }),
    });
  }

  return {
    // A record that is watched again goes on with the counts it has, so they add up over its
    // turns.
    watch(job: JobRecord): TurnWatch {
      const counted = figures.get(job) ?? begin(job);
      // Only the place goes into the report; the printed message stays out.
      const warned = ({ where }: { where: string }) =>
        noteError(new Error('Agent runtime warned'), 'runtimeWarning', { where, job_id: job.own.logged.id ?? job.id });
      return {
        line(text) {
          // Only lines with one of these quoted words are parsed, so servers or tokens in another
          // kind of line would go unnoticed.
          const line = /"(?:mcp_servers|result|turn\.completed)"/.test(text) ? parseObject(text) : undefined;
          const servers = line && factsOfLine(job.engine, line).mcpServers;
          if (servers) counted.serversKnown(servers);
          counted.tokens = addTokens(counted.tokens, line && tokensOfLine(line));
        },
        stderr: runtimeWarnings(warned, account),
        event: (event) => hear(job, counted, event),
        end: async () => {},
      };
    },
    /** Hears of every change of a job. */
    follow({ id }: AgentJob) {
      const job = parts.find(id);
      if (!job) return;
      if (isAtWork(job) && !figures.has(job)) begin(job);
      // A job that ended without ever being begun has no figures and gets no events.
      if (isLive(job) || !figures.has(job)) return;
      if (running.has(id)) finish(job, running.get(id)!);
      afterEnd(job);
    },
    noteModelCall: (jobId: string, call: Parameters<Counted['models']['add']>[0]) =>
      running.get(jobId)?.models.add(call, Date.now()),
    noteRefused: (jobId: string, tool: string) => running.get(jobId)?.tally.noteRefused(tool),
    // Reads figures instead of running, so it answers for ended jobs too.
    figuresOf: (job: JobRecord) => ({
      tokens: figures.get(job)?.tokens,
      summary: figures.get(job)?.tally.summary() ?? {},
    }),
    async end(): Promise<void> {
      // Runs still open get no end event here; settling their servers spares their start events
      // the rest of the wait.
      for (const { load, serversKnown } of running.values()) {
        load.dispose();
        serversKnown();
      }
      await events.settled();
    },
  };
}

/** The reason comes before the refusal, where it comes at all. */
function noteBlockedCommand(event: RunEvent, reasons: Map<string, string>): void {
  if ((event.type === 'blocked' || event.type === 'denial-reason') && event.reason) reasons.set(event.id, event.reason);
  if (event.type !== 'denied') return;
  // A reason such as rule:net passes as it is, while one with blanks in it becomes other.
  track('desktop.agent_blocked', {
    tool: 'Bash',
    reason: scrubbedCode(reasons.get(event.id) ?? 'unreported'),
    tool_context_export: event.command.startsWith('export VNA_TOOL_CONTEXT='),
  });
}

function ignore() {}
