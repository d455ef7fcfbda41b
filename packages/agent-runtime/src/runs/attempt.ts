import type { Epoch } from '@vantora/studio-contracts/units.ts';

import { type AgentTurn, type Hear, startSingleTurn } from '../agents/processes/agentTurn.ts';
import type { ChatProcesses } from '../agents/processes/chatProcesses.ts';
import { type Busy, watchForHang } from '../agents/processes/hangWatch.ts';
import { cleanAnswer } from './cleanWords.ts';
import type { OutputCause } from './failureWords.data.ts';
import { applyLineEvent } from './foldEvent.ts';
import type { JobLog } from './jobLog.ts';
import type { JobRecord } from './jobRecord.ts';
import { createLineReader } from './lineReader.ts';
import { offerSteers } from './offerSteers.ts';
import type { TurnPlan } from './planTurn.ts';

export interface AttemptEnd {
  failed: boolean;
  reply: string;
  /** What it printed outside its own format, its error output, and the words of a failed answer. */
  text: string;
  cause?: OutputCause;
  resetsAt?: Epoch;
  /** It came to an answer, if only to a failed one. */
  answered: boolean;
  /** It never said a word, or came to a halt. */
  halted?: 'silent' | 'hung';
  code: number | null;
  spawnError?: Error;
  /** What it was given, for another try. */
  prompt: string;
  resumed?: string;
}

interface AttemptParts {
  chats: ChatProcesses;
  log: Pick<JobLog, 'record'>;
  publish: (job: JobRecord) => void;
  publishSoon: (job: JobRecord) => void;
  /** Each line of an agent's output, for whoever reads more in it than the run. */
  heard?: (engine: string, line: string) => void;
}

const keptText = 20_000;

function busyWith({ _asks, log }: JobRecord): Busy {
  if (_asks?.length) return 'asking';
  const isOpen = log.some((entry) => 'startedAt' in entry && entry.startedAt && !('endedAt' in entry && entry.endedAt));
  return isOpen ? 'calling' : undefined;
}

/** One turn of the agent: its output becomes the job's log until the turn and all that it started have ended. */
export async function runAttempt(
  job: JobRecord,
  plan: TurnPlan,
  { chats, heard, log, publish, publishSoon }: AttemptParts,
): Promise<AttemptEnd> {
  const read = createLineReader(job.engine);
  const silence = watchForHang({ busy: () => busyWith(job), speaksAtOnce: job.engine === 'claude' });
  const signal = AbortSignal.any([job._stop.signal, silence.signal]);
  let result: { reply: string; isError: boolean } | undefined;
  let outside = '';
  const told: Pick<AttemptEnd, 'cause' | 'resetsAt'> = {};
  const keep = (text: string) => (outside = (outside + text).slice(-keptText));

  const hear: Hear = {
    stderr: keep,
    line(line) {
      if (signal.aborted) return;
      silence.heard();
      heard?.(job.engine, line);
      const { events, answer, cause, model, resetsAt, result: ended, session } = read(line);
      Object.assign(told, cause && { cause }, resetsAt && { resetsAt });
      if (session && session !== job.sessionId) {
        job.sessionId = session;
        log.record(job);
      }
      if (model) job.resolvedChoice = { ...job.resolvedChoice, model };
      if (answer) job._turn?.write(answer);
      if (ended) result = ended;
      if (!events.length && !ended && !line.trimStart().startsWith('{')) keep(`${line}\n`);
      const now = Date.now();
      const changed = events.map((event) => applyLineEvent(job, event, now)).some(Boolean);
      if (events.some(({ type }) => type === 'ask' || type === 'ask-end')) publish(job);
      else if (changed) publishSoon(job);
    },
  };

  const turn = await startTurn(job, plan, { chats, hear, signal });
  job._turn = turn;
  job._toolsKey = turn.toolsKey;
  offerSteers(job, publish); // said while the agent was still starting
  const { code, failure } = await turn.ended;
  silence.stop();
  if (job._turn === turn) job._turn = undefined;
  const failed = Boolean(failure) || code !== 0 || result?.isError === true;
  return {
    failed,
    reply: failed ? '' : cleanAnswer(result?.reply ?? ''),
    text: [result?.isError && result.reply, outside].filter(Boolean).join('\n'),
    ...told,
    answered: result !== undefined,
    ...(silence.signal.aborted && { halted: silence.signal.reason as 'silent' | 'hung' }),
    code,
    ...(failure && { spawnError: failure }),
    prompt: plan.prompt,
    ...(plan.resumed && { resumed: plan.resumed }),
  };
}

interface TurnParts {
  chats: ChatProcesses;
  hear: Hear;
  signal: AbortSignal;
}

async function startTurn(job: JobRecord, plan: TurnPlan, { chats, hear, signal }: TurnParts): Promise<AgentTurn> {
  if (!plan.inChat) return startSingleTurn(await plan.spawn(), plan.input, hear, signal);
  const { terms, resumed, spawn } = plan;
  return chats.turn(
    { project: job.projectPath, terms, plan: spawn, ...(resumed && { session: resumed }) },
    plan.input,
    hear,
    signal,
  );
}
