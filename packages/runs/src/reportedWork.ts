import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { listOf, numberOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { isDeepStrictEqual } from 'node:util';

// What steps of the app tell of their own work for a run, beside what its agent says.

type Edit = Extract<LogEntry, { kind: 'edit' }>;

const mostRows = 60;
const longestWords = 120;
const rowKinds = new Set(['scene', 'text', 'image', 'video', 'audio', 'shape', 'added', 'removed', 'changed']);

/** Rows as they came from outside, as entries of a log. */
export function stageEntries(rows: unknown, at: Epoch): LogEntry[] {
  return listOf(rows)
    .slice(0, mostRows)
    .flatMap((row) => {
      const [key, label, kind, id] = [row.key, row.label, row.kind, row.id].map(textOf) as [
        string,
        string,
        string,
        string,
      ];
      if (!key || !label || !rowKinds.has(kind)) return [];
      const [from = -1, to = -1] = [row.from, row.to].map(numberOf);
      const more = { ...(id && id.length <= longestWords && { id }), ...(from >= 0 && to >= from && { from, to }) };
      return {
        kind: 'stage',
        at,
        row: { key: key.slice(0, longestWords), kind, label: label.slice(0, longestWords), ...more },
      };
    });
}

/** Adds what the log does not hold yet, at the time of the writes that it was read from. Answers whether there was any. */
export function addReported(
  { log }: Pick<AgentJob, 'log'>,
  entries: readonly LogEntry[],
  writes: readonly { path: string; at: Epoch }[] = [],
): boolean {
  const logged = writes.filter(({ at, path }) =>
    log.some((entry) => entry.kind === 'write' && entry.path === path && (entry.times ?? [entry.at]).includes(at)),
  );
  const pages = logged.filter(({ path }) => path.endsWith('.html'));
  const when = logged.length > 0 && {
    at: Math.max(...logged.map(({ at }) => at)),
    ...(pages.length === 1 && { write: pages[0]!.at }),
  };
  const { length } = log;
  for (const entry of entries) if (!isRepeat(entry, log)) log.push({ ...entry, ...when });
  return log.length > length;
}

function isRepeat(entry: LogEntry, log: readonly LogEntry[]): boolean {
  if (entry.kind === 'stage') {
    const fields = ['key', 'label', 'from', 'to'] as const;
    return log.some((other) => other.kind === 'stage' && fields.every((name) => other.row[name] === entry.row[name]));
  }
  if (entry.kind !== 'edit') return false;
  const ofKey = log.filter((other): other is Edit => other.kind === 'edit' && other.key === entry.key);
  const isKnown = ofKey.some(({ after, before }) => isDeepStrictEqual([before, after], [entry.before, entry.after]));
  // One that was taken back and made again is a new edit.
  return isKnown && !isDeepStrictEqual(ofKey.at(-1)!.after, entry.before);
}
