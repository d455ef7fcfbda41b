/*
 * Folds the events of an agent into one job record, changing its log, activity, context, questions
 * and status in place. `applyLineEvent` turns away events for an ended job and passes the rest to
 * `fold`, which writes out pending prose before anything else, so the log keeps the order of
 * events. A call is a log entry without `endedAt`, found by its id until its end is told. Ending a
 * step that wrote a file also adds a write entry. `markEnded` closes what is still open.
 */
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import type { Answers } from '@vantora/studio-contracts/runs/question.ts';
import type { RunEvent } from '@vantora/studio-contracts/runs/runEvent.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { toolWords } from '@vantora/agents/toolWords.data.ts';
import { isAbsolute } from 'node:path';

import { cardsIn } from './cards/markedBlocks.ts';
import { cleanAnswer, cleanLine, projectPathOf, shortenPaths } from './cleanWords.ts';
import type { JobRecord } from './jobRecord.ts';

const keptOutput = 4000;
const longProse = 10_000;

type Events = { [Type in RunEvent['type']]: Extract<RunEvent, { type: Type }> };
type Retry = NonNullable<Events['chatter']['retry']>;
type Call = Extract<LogEntry, { kind: 'step' | 'command' }>;

/** Takes one event of the agent into its job. Answers whether the job shows anything new. */
export function applyLineEvent(job: JobRecord, event: RunEvent, at: Epoch): boolean {
  if (job.endedAt !== undefined) return false;
  switch (event.type) {
    // These return before `heardAt` and `isHeld` are set, so they do not count as hearing from the
    // agent.
    case 'model-call':
    case 'model-call-end':
    case 'denied':
    case 'denial-reason':
      return false;
    case 'chatter':
      return event.retry !== undefined && showActivity(job, retryWords(event.retry));
    default:
      // The app asks on its jobs too, also before there is an agent.
      if (event.type !== 'ask' || event.ask.engine !== 'app') {
        // `restart` in the job controls reads this to decide whether the next job may resume the
        // same conversation.
        job.own.conversation.isHeld = true;
        job.heardAt = at;
      }
      return fold(job, event, at);
  }
}

function fold(job: JobRecord, event: RunEvent, at: Epoch): boolean {
  // Long prose may be held back by `foldProse`; without this, a command could stand in the log
  // before the words that led to it.
  if (event.type !== 'prose') showProse(job);
  switch (event.type) {
    case 'prose':
      return foldProse(job, event, at);
    case 'prose-cancel': {
      const { prose } = job.own;
      // The piece is found by kind and time, its key. With no current piece nothing matches and
      // the log stays whole.
      job.log = job.log.filter((entry) => !(entry.kind === prose?.kind && entry.at === prose.at));
      job.own.prose = undefined;
      return true;
    }
    case 'command':
      return foldCommand(job, event, at);
    case 'step':
      return foldStep(job, event, at);
    case 'step-cancel':
      job.log = job.log.filter((entry) => !(isOpenCall(entry) && entry.id === event.id));
      return true;
    case 'command-end':
      return endCall(job, event.id, outcomeOf(event, at));
    case 'blocked':
      // The name must be looked up before `endCall` closes the entry, since `nameOf` searches open
      // calls only.
      return endCall(job, event.id, { blocked: toolWords(event.name || nameOf(job, event.id)), endedAt: at });
    case 'context': {
      // Facts that this event does not carry keep their earlier values.
      const { type: _type, ...facts } = event;
      job.context = { ...job.context, ...facts };
      return true;
    }
    case 'access-limited':
      job.log.push({ kind: 'accessLimited', at });
      return true;
    case 'compacted':
      job.log.push({ kind: 'compacted', at });
      return true;
    case 'ask':
      job.own.asks.push(event.ask);
      job.status = 'awaiting-permission';
      return true;
    case 'ask-end':
      return endAsk(job, event.requestId, 'stopped');
    case 'tool':
      return showActivity(job, toolWords(event.name));
    case 'output':
      Object.assign(job, cardsIn(event.text));
      return showActivity(job, event.text);
    default:
      return false;
  }
}

/** Takes a question off the job; the run goes on once none is left. */
export function endAsk(job: JobRecord, requestId: string | number, answer: Answers | 'stopped'): boolean {
  // Compared as text because an id may be a number while an answer brings it as a string: 7
  // matches "7".
  const ask = job.own.asks.find((open) => String(open.requestId) === String(requestId));
  if (!ask) return false;
  job.own.asks = job.own.asks.filter((open) => open !== ask);
  // Any status other than waiting is left as it is, also when the last question goes.
  if (job.status === 'awaiting-permission' && !job.own.asks.length) job.status = 'running';
  ask.resolve(answer);
  return true;
}

/** What a service says that has more to do than it can, or that lets nobody ask so often. */
const busyStatuses = new Set([429, 503, 529]);

function retryWords({ attempt, most, said, status }: Retry): string {
  const why = status === undefined ? 'Connection lost' : busyStatuses.has(status) ? 'Busy' : 'No answer';
  // Attempt 2 of 5 with status 429 and nothing said gives "Busy, trying again (2 of 5)".
  return `${said ?? why}, trying again (${most === undefined ? attempt : `${attempt} of ${most}`})`;
}

function showActivity(job: JobRecord, words: string): boolean {
  // Words that clean down to nothing leave the earlier activity standing.
  job.activity = cleanLine(words) || job.activity;
  return true;
}

/** Some agents tell of a command again once they know all of it. */
function foldCommand(job: JobRecord, { command, description, id }: Events['command'], at: Epoch): boolean {
  const place = job.log.findLastIndex((entry) => isOpenCall(entry) && entry.id === id);
  const before = job.log[place];
  // Told at 100 and again at 130, the command still counts from 100.
  const startedAt = before?.kind === 'command' ? before.startedAt : at;
  // Without an open call of this id `place` is -1, and the entry goes to the end of the log.
  job.log[place < 0 ? job.log.length : place] = {
    kind: 'command',
    id,
    command,
    startedAt,
    ...(description && { description }),
  };
  return true;
}

/** The times of pieces of prose are their keys, so no two are equal. */
function foldProse(job: JobRecord, { kind, text, starts }: Events['prose'], now: Epoch): boolean {
  if (starts || job.own.prose?.kind !== kind) {
    showProse(job);
    // Two pieces that begin at 500 get 500 and 501. The same holds if the clock has gone back.
    const at = job.own.prose ? Math.max(now, job.own.prose.at + 1) : now;
    job.own.prose = { kind, at, raw: '', shown: 0 };
  }
  const piece = job.own.prose!;
  piece.raw += text;
  // Cleaning reads the whole piece, so a very long one is shown anew only when it has grown by a share.
  const isDue = piece.raw.length < longProse || piece.raw.length > piece.shown * 1.01;
  // A piece last shown at 20,000 characters waits until it passes 20,200. The rest is not lost:
  // the next other event, the next piece or `markEnded` shows it.
  return isDue && showProse(job);
}

function showProse(job: JobRecord): boolean {
  const piece = job.own.prose;
  if (!piece || piece.shown === piece.raw.length) return false;
  const { kind } = piece;
  // Counts raw characters, not cleaned ones, and is set even if cleaning leaves nothing, so
  // unchanged text is not cleaned twice.
  piece.shown = piece.raw.length;
  const words = kind === 'text' ? cleanAnswer(piece.raw) : piece.raw.trim();
  if (!words) return false;
  const entry: LogEntry = { kind, text: words, at: piece.at };
  const place = job.log.findLastIndex((other) => other.kind === kind && other.at === piece.at);
  if (place < 0) job.log.push(entry);
  else job.log[place] = entry;
  return true;
}

function foldStep(job: JobRecord, { id, name, target, file }: Events['step'], at: Epoch): boolean {
  const shown = {
    name,
    target: shortenPaths(target, job.projectPath),
    ...(file && { file: projectPathOf(file, job.projectPath) }),
  };
  const place = job.log.findLastIndex((entry) => isOpenCall(entry) && entry.id === id);
  const before = job.log[place];
  if (before?.kind !== 'step') {
    job.log.push({ kind: 'step', id, ...shown, startedAt: at });
    return true;
  }
  if (before.name === name && before.target === shown.target && before.file === shown.file) return false;
  // The old file is taken off first, because `shown` has no such field when the new event names
  // none, and the old one would stay.
  const { file: _file, ...rest } = before;
  job.log[place] = { ...rest, ...shown };
  return true;
}

function outcomeOf({ failed, output, exitCode, declined }: Events['command-end'], at: Epoch): Partial<Call> {
  // Output is kept for failures only, and then its end: of 5,000 characters the last 4,000, marked
  // as cut.
  return {
    endedAt: at,
    ...(failed && { failed: true as const, output: output.slice(-keptOutput) }),
    ...(failed && output.length > keptOutput && { outputCut: true as const }),
    ...(failed && exitCode && { exitCode }),
    ...(declined && { declined: true as const }),
  };
}

function endCall(job: JobRecord, id: string, outcome: Partial<Call>): boolean {
  const place = job.log.findLastIndex((entry) => isOpenCall(entry) && entry.id === id);
  const call = job.log[place];
  if (!call) return false;
  job.log[place] = { ...call, ...outcome } as LogEntry;
  if (
    call.kind === 'step' &&
    call.file &&
    !outcome.failed &&
    !outcome.blocked &&
    writes(call.name) &&
    !isAbsolute(call.file)
  ) {
    // Both callers of `endCall` set `endedAt`, on which the assertion relies.
    addWrite(job, { path: call.file, at: outcome.endedAt! });
  }
  return true;
}

export function isOpenCall(entry: LogEntry): entry is Call {
  return (entry.kind === 'step' || entry.kind === 'command') && entry.endedAt === undefined;
}

function nameOf(job: JobRecord, id: string): string {
  const call = job.log.find((entry) => isOpenCall(entry) && entry.id === id);
  return call?.kind === 'step' ? call.name : 'Bash';
}

function writes(tool: string) {
  return ['Write', 'Edit', 'MultiEdit', 'NotebookEdit'].includes(tool);
}

interface RunWrite {
  path: string;
  at: Epoch;
  movedFrom?: string;
  created?: true;
  /** Seen on disk, not told by the agent. */
  unheard?: true;
}

/** One entry for each file, whoever told of the write first: the agent or the disk. */
export function addWrite(job: JobRecord, write: RunWrite): void {
  const ofPath = (path: string) => job.log.findIndex((entry) => entry.kind === 'write' && entry.path === path);
  const moved = write.movedFrom === undefined ? -1 : ofPath(write.movedFrom);
  // An entry under the old path wins, so a moved file keeps its history and takes the new path.
  const place = moved >= 0 ? moved : ofPath(write.path);
  const before = job.log[place];
  if (before?.kind !== 'write') {
    // A move of a file that the log does not know yet leaves an entry for the old path too.
    if (write.movedFrom !== undefined) job.log.push({ kind: 'write', path: write.movedFrom, at: write.at });
    job.log.push({ kind: 'write', ...write });
    return;
  }
  const { unheard, ...known } = { ...(write.created && { created: write.created }), ...before };
  // The mark survives only while each telling comes from the disk; one word from the agent removes
  // it for good.
  const stillUnheard = unheard && write.unheard;
  // A first write at 100 and a second at 140 give [100, 140]; beyond fifty the oldest drop out.
  const times = [...(before.times ?? (before.at ? [before.at] : [])), write.at].slice(-50);
  job.log[place] = { ...known, path: write.path, times, ...(stillUnheard && { unheard: true }) };
}

/** From here on nothing that the agent still says counts. */
export function markEnded(job: JobRecord, at: Epoch): void {
  // `endAsk` puts a new array in place of the old one, so this loop still reaches each question.
  for (const { requestId } of job.own.asks) endAsk(job, requestId, 'stopped');
  job.endedAt ??= at;
  job.activity = '';
  // Prose held back for its length must reach the log before the piece is forgotten.
  showProse(job);
  job.own.prose = undefined;
  job.log = job.log.map((entry) => (isOpenCall(entry) ? { ...entry, endedAt: at } : entry));
}
