import { jobState } from '@vantora/studio-contracts/runs/jobState.ts';

import { factsOf, isSessionId } from '@vantora/agents/engines.ts';
import type { EarlierTurn, JobRecord } from './jobRecord.ts';

/** What a turn goes on from. */
export interface Conversation {
  /** The agent's own conversation. */
  resume?: string;
  /** A digest of the standing instructions that it holds. */
  rules?: string;
  /** What was said to others, or in a conversation that cannot be taken up again. */
  heard: EarlierTurn[];
}

function isChatTurn({ kind, own }: JobRecord): boolean {
  return (kind === 'run' || kind === 'comment') && !own.request.apart && !own.request.work;
}

/**
 * Looked up when the turn begins, not when it was sent: a turn that waited goes on from those that ran meanwhile.
 * `jobs` are in the order in which they were sent.
 */
export function conversationOf(job: JobRecord, jobs: readonly JobRecord[], { anew = false } = {}): Conversation {
  if (!isChatTurn(job)) return { heard: [] };
  const before = turnsBefore(job, jobs);
  const replaced = new Set([...before, job].flatMap(({ replaces = [] }) => replaces));
  // A fork begins a conversation of its own: the chat that it came from must never hear what is said in it.
  const isOwn = (turn: JobRecord) => turn.engine === job.engine && turn.chatStart?.id === job.chatStart?.id;
  const own = anew ? undefined : before.findLast((turn) => isOwn(turn) && canResume(turn, before));
  const resume = anew ? undefined : (job.own.request.resumeFrom ?? own?.sessionId);
  const since = own ? before.indexOf(own) + 1 : 0;
  // A correction that starts its turn anew goes on from the turn it corrects.
  const missed = (resume && job.own.request.resumeFrom ? [] : before.slice(since)).filter(
    (turn) => !replaced.has(turn.id),
  );
  return {
    ...(isSessionId(resume) && { resume, rules: before.findLast(({ sessionId }) => sessionId === resume)?.rules }),
    heard: missed.flatMap(wordsOf),
  };
}

/** The turns of the job's chat; of a fork also those of the chats it came from, up to where each was left. */
function turnsBefore(job: JobRecord, jobs: readonly JobRecord[]): JobRecord[] {
  const place = jobs.indexOf(job);
  const earlier = (place < 0 ? jobs : jobs.slice(0, place)).filter(
    (other) => other.projectPath === job.projectPath && isChatTurn(other) && jobState(other) !== 'waiting',
  );
  const turns: JobRecord[] = [];
  const seen = new Set<string | null>();
  let { id = null, forkOf, at = 0 } = job.chatStart ?? {};
  for (let until = Infinity; !seen.has(id);) {
    seen.add(id);
    turns.unshift(...earlier.filter((turn) => (turn.chatStart?.id ?? null) === id && turn.startedAt <= until));
    if (forkOf === undefined) break;
    [id, until] = [forkOf, at];
    ({ forkOf, at = 0 } = earlier.find(({ chatStart }) => chatStart?.id === id)?.chatStart ?? {});
  }
  return turns;
}

/** The agent's files of a conversation lie on the computer it ran on, and one process at a time may write them. */
function canResume(turn: JobRecord, among: readonly JobRecord[]): boolean {
  const { keepsSessions, sessionsByFolder } = factsOf(turn.engine) ?? {};
  if (!keepsSessions || turn.shipped || turn.movedFrom || !isSessionId(turn.sessionId)) return false;
  if (sessionsByFolder && turn.own.logged.ranIn && turn.own.logged.ranIn !== turn.projectPath) return false;
  return !among.some((other) => other.sessionId === turn.sessionId && other.endedAt === undefined);
}

function wordsOf({ ask, engine, instruction, message, startedAt, endedAt, status, ...turn }: JobRecord): EarlierTurn[] {
  const from = { engine, ...(turn.shipped && { shipped: true as const }) };
  const unheard = status !== 'done' && !turn.sessionId && { unheard: true as const };
  const asked: EarlierTurn = { ...from, ...unheard, role: 'user', text: ask || instruction, time: startedAt };
  if (status !== 'done' || !message) return [asked];
  return [asked, { ...from, role: 'assistant', text: message, time: endedAt ?? startedAt }];
}
