import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import type { LogEntry } from '@vantora/studio-contracts/jobs/logEntry.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { callKind, failedWords, stepWords, type Call } from './callWords.ts';

export type FeedItem =
  | { kind: 'words'; key: string; text: string }
  | {
      kind: 'step';
      key: string;
      state: 'done' | 'failed' | 'now';
      words: string;
      calls: readonly Call[];
      startedAt: Epoch;
      /** Milliseconds; none while it goes on. */
      took?: number;
    };

export interface RunFeed {
  /** The way there, in the order in which it happened. */
  items: FeedItem[];
  /** What the agent says at the end: its answer, or what is becoming one. */
  closing: string;
  /** What goes through its head right now, in one line. */
  thought?: string;
}

const hasFailed = ({ blocked, declined, failed }: Call) => Boolean(failed || blocked || declined);

/** One thread out of a run's log. Thoughts show only while they are thought. */
export function runFeed({ log, startedAt }: Pick<AgentJob, 'log' | 'startedAt'>): RunFeed {
  const items: FeedItem[] = [];
  let calls: Call[] = [];
  const endStep = () => {
    if (calls.length > 0) items.push(stepOf(calls));
    calls = [];
  };
  log.forEach((entry, place) => {
    if (isCall(entry)) {
      const joins = calls.length > 0 && !hasFailed(entry) && callKind(entry) === callKind(calls[0]!);
      if (!joins) endStep();
      calls.push(entry);
      if (hasFailed(entry)) endStep();
    } else if (entry.kind === 'text' && entry.text.trim()) {
      endStep();
      items.push({ kind: 'words', key: `words:${entry.at ?? startedAt}:${place}`, text: entry.text });
    }
  });
  endStep();
  const last = items.at(-1);
  const newest = log.at(-1);
  if (newest?.kind === 'thinking') return { items, closing: '', thought: lastSentence(newest.text) };
  if (last?.kind !== 'words') return { items, closing: '' };
  return { items: items.slice(0, -1), closing: last.text };
}

function isCall(entry: LogEntry): entry is Call {
  return entry.kind === 'step' || entry.kind === 'command';
}

function stepOf(calls: readonly Call[]): FeedItem {
  const [first] = calls;
  const last = calls.at(-1)!;
  const isNow = calls.some(({ endedAt }) => endedAt === undefined);
  const failed = hasFailed(last);
  const ended = Math.max(...calls.map(({ endedAt, startedAt }) => endedAt ?? startedAt));
  return {
    kind: 'step',
    key: `step:${first!.id}`,
    state: failed ? 'failed' : isNow ? 'now' : 'done',
    words: failed ? failedWords(last) : stepWords(calls, isNow),
    calls,
    startedAt: first!.startedAt,
    ...(!isNow && { took: ended - first!.startedAt }),
  };
}

const lastSentence = (text: string) =>
  text
    .replaceAll(/[*`#]+/g, '')
    .trim()
    .split(/(?<=[.!?])\s+|\n+/)
    .at(-1) ?? '';
