import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import type { LogEntry } from '@vantora/studio-contracts/jobs/logEntry.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { callKind, failedWords, stepWords, type Call } from './callWords.ts';

export type FeedItem =
  | { kind: 'words' | 'note'; key: string; text: string }
  /** Where the agent read a correction. */
  | { kind: 'steer'; key: string; place: number; text: string }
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

const notes: Partial<Record<LogEntry['kind'], string>> = {
  compacted: 'Summed up the conversation so far, to make room',
  imageRemoved: 'Left out a picture that the model refused',
};

type Logged = Pick<AgentJob, 'log' | 'startedAt' | 'steers' | 'steerPlaces' | 'steersDelivered'>;

/** One thread out of a run's log. Thoughts show only while they are thought. */
export function runFeed({ log, startedAt, steerPlaces = {}, steers = [], steersDelivered = 0 }: Logged): RunFeed {
  const items: FeedItem[] = [];
  let calls: Call[] = [];
  const endStep = () => {
    if (calls.length > 0) items.push(stepOf(calls));
    calls = [];
  };
  log.forEach((entry, place) => {
    steers.slice(0, steersDelivered).forEach((text, steer) => {
      // One that was read before anything happened stands beside the request.
      if (steerPlaces[steer] !== place || items.length + calls.length === 0) return;
      endStep();
      items.push({ kind: 'steer', key: `steer:${steer}`, place: steer, text });
    });
    if (isCall(entry)) {
      const joins = calls.length > 0 && !hasFailed(entry) && callKind(entry) === callKind(calls[0]!);
      if (!joins) endStep();
      calls.push(entry);
      if (hasFailed(entry)) endStep();
    } else if (entry.kind === 'text' && entry.text.trim()) {
      endStep();
      items.push({ kind: 'words', key: `words:${entry.at ?? startedAt}:${place}`, text: entry.text });
    } else if (notes[entry.kind]) {
      endStep();
      items.push({ kind: 'note', key: `note:${place}`, text: notes[entry.kind]! });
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
