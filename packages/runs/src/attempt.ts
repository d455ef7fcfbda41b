import { factsOf } from '@vantora/agents/engines.ts';
import type { RunEvent, TurnResult } from '@vantora/studio-contracts/runs/runEvent.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { startCodexTurn } from '@vantora/agents/codex/codexTurn.ts';
import { type Hear, startSingleTurn } from '@vantora/agents/processes/agentTurn.ts';
import type { ChatProcesses } from '@vantora/agents/processes/chatProcesses.ts';
import { type Busy, watchForHang } from '@vantora/agents/processes/hangWatch.ts';
import { createOpencodeLogReader } from '@vantora/agents/parsers/opencodeLog.ts';
import { createStageReader } from '@vantora/agents/processes/stderrText.ts';
import { constants, setPriority } from 'node:os';

import type { FailedRun } from './classifyFailure.ts';
import { cleanAnswer } from './cleanWords.ts';
import { applyLineEvent, endAsk, isOpenCall } from './foldEvent.ts';
import type { JobLog } from './jobLog.ts';
import { agentName, type JobRecord } from './jobRecord.ts';
import { busyProcesses } from './leftovers.ts';
import { createLineReader } from './lineReader.ts';
import { offerSteers, withdrawOffers } from './offerSteers.ts';
import type { TurnPlan } from './planTurn.ts';
import { noteReviewResults } from './reviewResults.ts';
import { lacksTools, noteToolsOff } from './toolsOff.ts';
import type { WatchTurn } from './turnWatch.ts';

export interface AttemptEnd extends FailedRun {
  failed: boolean;
  reply: string;
  /** What it was given, for another try. */
  prompt: string;
  resumed?: string;
}

export interface AttemptParts {
  chats: ChatProcesses;
  log: Pick<JobLog, 'record'>;
  publish: (job: JobRecord) => void;
  publishSoon: (job: JobRecord) => void;
  /** Each line of an agent's output, and each event in it, for whoever reads more in them than the run. */
  heard?: (engine: string, line: string, events: readonly RunEvent[]) => void;
  watch?: WatchTurn;
}

const keptText = 20_000;
/** Why Claude Code's Auto mode stops calls when it does not work as it should. */
const autoReasons = new Set(['mode', 'classifier', 'safetyCheck']);

/** Once a refused sign-in has been renewed, another try with it is refused as well. Agents go on for minutes. */
const isHopeless = ({ attempt = 0, status = 0 } = {}) => attempt > 1 && [401, 402, 403].includes(status);

function busyWith({ log, own }: JobRecord): Busy {
  if (own.asks.length || [...own.serving].some(({ until }) => until > Date.now())) return 'waiting';
  return log.some(isOpenCall) ? 'calling' : undefined;
}

/** One turn of the agent: its output becomes the job's log until the turn and all that it started have ended. */
export async function runAttempt(job: JobRecord, plan: TurnPlan, parts: AttemptParts): Promise<AttemptEnd> {
  const { chats, heard, log, publish, publishSoon, watch } = parts;
  const { engine } = job;
  const watching = await watch?.(job, { ...plan.planned, prompt: plan.prompt, resumed: plan.resumed });
  let hostTools: readonly string[] = [];
  const read = createLineReader(engine, { asServer: plan.asServer, hostTools: () => hostTools });
  const readStage = createStageReader();
  const readLog = engine === 'opencode' ? createOpencodeLogReader() : undefined;
  const spawnedAt = Date.now();
  job.own.agent.toolsListedAt = undefined;
  /** It has come to a halt, or goes on with what cannot work. */
  const cutShort = new AbortController();
  const signal = AbortSignal.any([job.own.stopping.signal, cutShort.signal]);
  const said = (job.own.agent.said = {});
  const found: Pick<FailedRun, 'halted' | 'procs' | 'waitedOn' | 'refusedFor' | 'startStage' | 'toolsListedMs'> = {};
  let result: TurnResult | undefined;
  let outside = '';
  let isOver = false;
  const keep = (text: string) => (outside = (outside + text).slice(-keptText));

  const silence = watchForHang({
    busy: () => busyWith(job),
    speaksAtOnce: factsOf(engine)?.speaksAtOnce === true,
    onSlept: (ms) => (job.asleepMs = (job.asleepMs ?? 0) + ms),
    onHang(halted) {
      const call = job.log.findLast(isOpenCall);
      const waitedOn = call && (call.kind === 'command' ? call.command : `${call.name} ${call.target}`);
      void busyProcesses(job.own.agent.turn?.pid?.()).then((procs) => {
        if (isOver) return; // it came to its end meanwhile
        const toolsListedMs = job.own.agent.toolsListedAt && job.own.agent.toolsListedAt - spawnedAt;
        Object.assign(found, { halted, procs, waitedOn, toolsListedMs });
        cutShort.abort();
      });
    },
  });

  function noteAlive() {
    silence.heard();
    job.own.agent.firstLineAt ??= Date.now();
    leaveProcessor(job.own.agent.turn?.pid?.());
  }

  const hear: Hear = {
    stderr(text) {
      const { hasSpoken, stage } = readStage(text);
      found.startStage = stage;
      if (hasSpoken) noteAlive();
      watching?.stderr(text);
      const { events = [], words = text } = readLog?.(text) ?? {};
      keep(words);
      const now = Date.now();
      if (events.map((event) => applyLineEvent(job, event, now)).some(Boolean)) publishSoon(job);
    },
    line(line) {
      watching?.line(line);
      if (signal.aborted) return;
      noteAlive();
      const { answer, events, facts, later, result: ended, session } = read(line);
      heard?.(engine, line, events);
      Object.assign(said, facts);
      if (facts?.mcpServers && lacksTools(job, said)) noteToolsOff(job, said);
      if (session && session !== job.sessionId) {
        job.sessionId = session;
        log.record(job);
      }
      if (later) job.asyncQuestion = { items: later.items };
      if (answer) job.own.agent.turn?.write(answer);
      if (ended) result = ended;
      if (!events.length && !ended && !line.trimStart().startsWith('{')) keep(`${line}\n`);
      for (const event of events) {
        watching?.event(event);
        if (event.type === 'blocked' && autoReasons.has(event.reason ?? '')) found.refusedFor ??= event.reason;
        if (event.type === 'chatter' && isHopeless(event.retry)) cutShort.abort();
      }
      const now = Date.now();
      const changed = events.map((event) => applyLineEvent(job, event, now)).some(Boolean);
      if (events.some(({ type }) => type === 'ask' || type === 'ask-end')) publish(job);
      else if (changed) publishSoon(job);
    },
  };

  try {
    const turn = await startTurn(job, plan, chats, hear, signal);
    // These are facts of the process that serves the turn, which may have been started for an earlier one.
    const { args, computerOff, harness, toolsKey } = turn.plan;
    Object.assign(job.own.agent, { turn, toolsKey, computerOff, features: harness?.features });
    job.own.agent.commandSize = args.join(' ').length;
    hostTools = harness?.tools ?? [];
    offerSteers(job, publish); // said while the agent was still starting
    const { code, failure, signal: endedBy } = await turn.ended;
    const { stopped } = job.own;
    if (stopped) Object.assign(stopped, { tookMs: Date.now() - stopped.at, isForced: endedBy === 'SIGKILL' });
    // These two always close a turn with a word; one that just went away has not finished.
    const brokeOff = (plan.inChat || plan.asServer === true) && !result;
    const failed = Boolean(failure) || code !== 0 || brokeOff || cutShort.signal.aborted || result?.isError === true;
    if (!failed && lacksTools(job, said)) noteToolsOff(job, said);
    if (!failed && !signal.aborted) noteReviewResults(job, result?.reply ?? '');
    return {
      ...found,
      engine,
      label: agentName(job),
      failed,
      reply: failed ? '' : cleanAnswer(result?.reply ?? ''),
      text: [result?.isError && result.reply, outside].filter(Boolean).join('\n'),
      said,
      answered: result !== undefined,
      code,
      spawnError: failure,
      env: turn.plan.env,
      harness: harness !== undefined,
      prompt: plan.prompt,
      resumed: plan.resumed,
    };
  } finally {
    isOver = true;
    silence.stop();
    job.own.agent.turn = undefined;
    withdrawOffers(job);
    // Nobody listens for their answers any more, and an open question would keep the next turn from counting as hung.
    const unanswered = job.own.asks.filter((ask) => ask.engine !== 'app');
    for (const { requestId } of unanswered) endAsk(job, requestId, 'stopped');
    if (unanswered.length) publish(job);
    await watching?.end();
  }
}

async function startTurn(job: JobRecord, turn: TurnPlan, chats: ChatProcesses, hear: Hear, signal: AbortSignal) {
  const { inChat, prompt, resumed: session, spawn, terms } = turn;
  // Under a name that no chat has, it takes no chat's process and ends with its turn.
  const project = job.own.request.apart ? job.id : job.projectPath;
  if (inChat) return chats.turn({ project, terms, plan: spawn, session }, prompt, hear, signal);
  const plan = await spawn();
  return {
    ...(plan.codex ? startCodexTurn(plan, plan.codex, hear, signal) : startSingleTurn(plan, hear, signal)),
    plan,
  };
}

const lowered = new Set<number>();

/** An agent starts at full speed. Once it has spoken it mostly waits, and its commands must not make the film stutter. */
function leaveProcessor(pid: number | undefined): void {
  if (pid === undefined || lowered.has(pid)) return;
  if (lowered.size > 100) lowered.clear();
  lowered.add(pid);
  try {
    setPriority(pid, constants.priority.PRIORITY_BELOW_NORMAL);
  } catch (failure) {
    // One that has ended already, or that was started lower than this, needs nothing.
    if (!/ESRCH|EACCES|EPERM/.test(String(failure))) noteError(failure, 'firstHeard');
  }
}
