import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import { hiddenFromMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { Epoch, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { callKind, failedWords, listFiles, stepWords, type Call } from './callWords.ts';

export type FeedItem =
  | { kind: 'words' | 'note'; key: string; text: string }
  /** Something changed of which no call has told: a command wrote it, or a step of the app. */
  | { kind: 'change'; key: string; text: string; paths: ProjectPath[] }
  /** Where the agent read a correction. */
  | { kind: 'steer'; key: string; place: number; text: string }
  | {
      kind: 'step';
      key: string;
      state: 'done' | 'failed' | 'now';
      words: string;
      calls: readonly Call[];
      /** What the agent thought before a call, by the call's id. */
      thoughts: Record<string, string>;
      startedAt: Epoch;
      /** Milliseconds; none while it goes on. */
      took?: number;
    };

export interface RunFeed {
  /** The way there, in the order in which it happened. */
  items: FeedItem[];
  /** The same with the closing words in their place: while a run works, nobody knows that they are the last. */
  whole: FeedItem[];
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

/** One thread out of a run's log. It only ever grows at its end, so nothing that is read moves. */
export function runFeed({ log, startedAt, steerPlaces = {}, steers = [], steersDelivered = 0 }: Logged): RunFeed {
  const items: FeedItem[] = [];
  const thoughts: Record<string, string> = {};
  const toldFiles = new Set(
    log.map((entry) => entry.kind === 'step' && /write|edit/.test(callKind(entry)) && entry.file),
  );
  let calls: Call[] = [];
  let lastCall: Call | undefined;
  let thought = '';

  function add(item?: FeedItem) {
    if (calls.length > 0) items.push(stepOf(calls, thoughts));
    calls = [];
    if (item) items.push(item);
  }
  function addCall(call: Call) {
    if (calls.length > 0 && (hasFailed(call) || callKind(call) !== callKind(calls[0]!))) add();
    calls.push(call);
    if (thought) thoughts[call.id] = thought;
    [lastCall, thought] = [call, ''];
    if (hasFailed(call)) add();
  }
  /** What a call writes is told once it has ended, and only where its own words do not say it. */
  function addWrite(path: ProjectPath, place: number) {
    const isTold = lastCall && (lastCall.endedAt === undefined || /write|edit/.test(callKind(lastCall)));
    if (isTold || toldFiles.has(path) || hiddenFromMedia(path)) return;
    add();
    const before = items.at(-1);
    const joins = before?.kind === 'change' && before.paths.length > 0;
    const paths = joins ? [...before.paths, path] : [path];
    const key = joins ? items.pop()!.key : `change:${place}`;
    add({ kind: 'change', key, text: `Changed ${listFiles(paths)}`, paths });
  }

  log.forEach((entry, place) => {
    steers.slice(0, steersDelivered).forEach((text, steer) => {
      // One that was read before anything happened stands beside the request.
      if (steerPlaces[steer] === place && items.length + calls.length > 0)
        add({ kind: 'steer', key: `steer:${steer}`, place: steer, text });
    });
    if (isCall(entry)) addCall(entry);
    else if (entry.kind === 'write') addWrite(entry.path, place);
    else if (entry.kind === 'thinking') thought = `${thought}\n${entry.text}`.trim();
    else if (entry.kind === 'stage') add({ kind: 'change', key: `change:${place}`, text: entry.row.label, paths: [] });
    else if (entry.kind === 'text' && entry.text.trim())
      add({ kind: 'words', key: `words:${entry.at ?? startedAt}:${place}`, text: entry.text });
    else if (notes[entry.kind]) add({ kind: 'note', key: `note:${place}`, text: notes[entry.kind]! });
  });
  add();
  const newest = log.at(-1);
  if (newest?.kind === 'thinking') return { items, whole: items, closing: '', thought: lastSentence(newest.text) };
  // The disk may tell of a write after the agent has begun to answer.
  const last = items.findLast(({ kind }) => kind !== 'change');
  if (last?.kind !== 'words') return { items, whole: items, closing: '' };
  return { items: items.filter((item) => item !== last), whole: items, closing: last.text };
}

function isCall(entry: LogEntry): entry is Call {
  return entry.kind === 'step' || entry.kind === 'command';
}

function stepOf(calls: readonly Call[], thoughts: Record<string, string>): FeedItem {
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
    thoughts,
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
