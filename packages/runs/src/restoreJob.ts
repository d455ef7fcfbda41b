import type { AgentJob, FileEdit, LineCount } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';

import { isSessionId } from '@vantora/agents/engines.ts';
import { knownEfforts } from '@vantora/agents/models.data.ts';
import { type Fields, fieldsOf, listOf, numberOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { readChatOffer, readMotionCard, readPlan } from './cards/cards.ts';
import { type JobRecord, newOwn } from './jobRecord.ts';

type Read = (value: unknown) => unknown;

const texts: Read = (value) => (Array.isArray(value) ? value.filter((item) => typeof item === 'string') : undefined);
const text: Read = (value) => (typeof value === 'string' ? value : undefined);
const isCount = (value: unknown) => value === undefined || (Number.isSafeInteger(value) && Number(value) >= 0);
const entriesOf = (value: unknown) => Object.entries(fieldsOf(value) ?? {});

/** A card keeps what became of it, once it is sound itself. */
function withOutcome(read: (value: unknown) => object | undefined, ...names: string[]): Read {
  return (value) => {
    const card = read(value);
    return card && { ...card, ...Object.fromEntries(entriesOf(value).filter(([name]) => names.includes(name))) };
  };
}

/** A log may have been written by anybody: what pages compute with, and what reaches an agent, is read anew. */
const readers: Partial<Record<keyof AgentJob, Read>> = {
  engine: textOf,
  instruction: textOf,
  activity: () => '',
  ask: text,
  message: text,
  notice: text,
  movedFrom: text,
  log: listOf,
  steps: listOf,
  target: (value) => fieldsOf(value) ?? null,
  chatStart: (value) =>
    textOf(fieldsOf(value)?.id) && numberOf(fieldsOf(value)?.at) !== undefined ? value : undefined,
  replaces: texts,
  steers: texts,
  changedFiles: texts,
  historyFiles: texts,
  commentRetry: fieldsOf,
  sent: (value) => {
    const { rows, words } = fieldsOf(value) ?? {};
    const sound = listOf(rows).filter(
      ({ instruction, label }) => text(instruction) !== undefined && text(label) !== undefined,
    );
    return Array.isArray(rows) ? { rows: sound, words: textOf(words) } : undefined;
  },
  lineCounts: validLineCounts,
  fileEdits: validFileEdits,
  sessionId: (value) => (isSessionId(value) ? value : undefined),
  model: (value) => (/^\w[\w./:@[\]-]{0,119}$/.test(textOf(value)) ? value : undefined),
  effort: (value) => knownEfforts.find((known) => known === value),
  motion: readMotionCard,
  plan: withOutcome(readPlan, 'copy', 'started'),
  chatOffer: withOutcome(readChatOffer, 'opened', 'ran'),
  messages: (value) => (Array.isArray(value) ? listOf(value).flatMap(readMessage) : undefined),
  question: () => undefined,
  queuePlace: () => undefined,
};

function readMessage({ attachments, text: words }: Fields) {
  const files = listOf(attachments).filter(({ kind, path }) => textOf(kind) && textOf(path));
  const message = { ...(textOf(words) && { text: words }), ...(files.length > 0 && { attachments: files }) };
  return Object.keys(message).length ? [message] : [];
}

function validLineCounts(value: unknown): Record<string, LineCount> | undefined {
  if (!fieldsOf(value)) return undefined;
  const sound = entriesOf(value).filter(([, entry]) => {
    const { added, peek = [], removed, ...others } = fieldsOf(entry) ?? {};
    const lines = listOf(peek).filter(({ sign, text: line }) => typeof sign === 'string' && typeof line === 'string');
    const isPeek = Array.isArray(peek) && lines.length === peek.length;
    return entriesOf(entry).length > 0 && !Object.keys(others).length && isCount(added) && isCount(removed) && isPeek;
  });
  return Object.fromEntries(sound) as Record<string, LineCount>;
}

function validFileEdits(value: unknown): Record<string, FileEdit[]> | undefined {
  if (!fieldsOf(value)) return undefined;
  const sound = (edits: unknown) => listOf(edits).filter(({ kind, name }) => textOf(kind) && fieldsOf(name));
  return Object.fromEntries(entriesOf(value).map(([path, edits]) => [path, sound(edits) as unknown as FileEdit[]]));
}

const ofTheLine = new Set(['seal', 'proof', 'computer', 'reopens']);

/** An ended job from a line of its project's log. `ranHere`: this computer wrote the line. */
export function restoreJob(logged: Fields, project: Folder, ranHere: boolean): JobRecord {
  const kept = Object.entries(logged).filter(([name]) => !name.startsWith('_') && !ofTheLine.has(name));
  const read = Object.entries(readers).map(([name, reader]) => [name, reader(logged[name])] as const);
  const fields = Object.entries(Object.fromEntries([...kept, ...read])).filter(([, value]) => value !== undefined);
  const own = {
    ...newOwn(),
    logged: { ranIn: textOf(logged.projectPath), reopens: ranHere && logged.reopens === true },
  };
  const job = { ...Object.fromEntries(fields), projectPath: project, own } as unknown as JobRecord;
  if (logged.motion && !job.motion) job.notice ??= 'The options this answer offered could not be shown again.';
  if (job.check?.state === 'checking') job.check = { state: 'unchecked' };
  if (ranHere) return job;
  // Its conversation and its undo lie on another computer, and a command that it names is a stranger's.
  const { heldUntil: _held, referenceChanges: _changes, sessionId: _session, failure, ...shown } = job;
  delete shown.reviewCompletion; // nor may it resolve comments in the person's name
  const told = failure && { kind: textOf(failure.kind), engine: job.engine, message: textOf(failure.message) };
  return { ...shown, ...(told && { failure: told }), shipped: true };
}
