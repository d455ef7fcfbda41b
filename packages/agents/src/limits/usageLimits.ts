import type { EngineUsage, UsageWindow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

import { type Fields, fieldsOf, parseObject, textOf } from '../parsers/parser.ts';

interface Window extends Omit<UsageWindow, 'label'> {
  resetsAt: Epoch;
}

interface Limits {
  windows: Record<string, Window>;
  /** The limit that is reached now. */
  hit?: { resetsAt: Epoch; window?: string };
}

/** How the makers name the windows in which they count; others keep the name they come with. */
const labels: Record<string, string> = {
  five_hour: '5-hour',
  seven_day: 'Weekly',
  seven_day_opus: 'Weekly, Opus',
  seven_day_sonnet: 'Weekly, Sonnet',
  '300': '5-hour',
  '10080': 'Weekly',
};
const labelOf = (name: string) => labels[name] ?? name.replaceAll('_', ' ');

/** Claude Code tells of its limits in lines of their own; what a report does not name stays as it was. */
function claudeLimits(line: string, before: Limits): Limits | undefined {
  if (!line.includes('"rate_limit_event"')) return undefined;
  const event = parseObject(line);
  const info = fieldsOf(event?.rate_limit_info);
  if (event?.type !== 'rate_limit_event' || !info) return undefined;
  const type = textOf(info.rateLimitType);
  const told = fieldsOf(info.unifiedWindows) ?? (type ? { [type]: info } : {});
  const windows = { ...before.windows };
  for (const [name, window] of Object.entries(told)) {
    const { resetsAt, utilization } = fieldsOf(window) ?? {};
    if (isNumber(utilization) && isNumber(resetsAt)) {
      windows[name] = { usedPercent: utilization * 100, resetsAt: resetsAt * 1000 };
    }
  }
  if (info.status !== 'rejected' || !isNumber(info.resetsAt)) return { windows };
  return { windows, hit: { resetsAt: info.resetsAt * 1000, ...(type && { window: type }) } };
}

/** Codex's "rate limits" of a plan, as its log lines carry them. Those of other services are not the person's. */
function codexLimits(snapshot: Fields | undefined, before: Limits): Limits | undefined {
  const id = textOf(snapshot?.limitId ?? snapshot?.limit_id);
  if (!snapshot || (id && id !== 'codex')) return undefined;
  const windows = { ...before.windows };
  const reached: Epoch[] = [];
  for (const name of ['primary', 'secondary']) {
    const window = fieldsOf(snapshot[name]) ?? {};
    const used = window.usedPercent ?? window.used_percent;
    const resets = window.resetsAt ?? window.resets_at;
    if (!isNumber(used) || !isNumber(resets)) continue;
    const minutes = window.windowDurationMins ?? window.window_minutes;
    windows[isNumber(minutes) && labels[minutes] ? String(minutes) : name] = {
      usedPercent: used,
      resetsAt: resets * 1000,
    };
    if (used >= 100) reached.push(resets * 1000);
  }
  const type = snapshot.rateLimitReachedType ?? snapshot.rate_limit_reached_type;
  if (type === undefined) return { windows, ...(before.hit && { hit: before.hit }) };
  return { windows, ...(type && reached.length > 0 && { hit: { resetsAt: Math.max(...reached) } }) };
}

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

/** Where the person stands with each agent's maker, by what the agents last said. */
export function createUsageLimits(now: () => Epoch = Date.now) {
  const known = new Map<string, Limits>();
  return {
    hear(engine: string, line: string) {
      const before = known.get(engine) ?? { windows: {} };
      const next =
        engine === 'claude'
          ? claudeLimits(line, before)
          : engine === 'codex' && /rate_?limits/i.test(line)
            ? codexLimits(findSnapshot(parseObject(line)), before)
            : undefined;
      if (next) known.set(engine, next);
    },
    /** Another account, or another one who pays: what was told is not theirs. */
    forget: (engine: string) => void known.delete(engine),
    /** Windows that have ended since count for nothing. */
    read(): Record<string, EngineUsage> {
      const at = now();
      const entries = [...known].map(([engine, { hit, windows }]): [string, EngineUsage] => [
        engine,
        {
          windows: Object.entries(windows)
            .filter(([, { resetsAt }]) => resetsAt > at)
            .map(([name, window]) => ({ label: labelOf(name), ...window })),
          ...(hit && hit.resetsAt > at && { hitResetsAt: hit.resetsAt }),
          ...(hit?.window && hit.resetsAt > at && { hitWindow: labelOf(hit.window) }),
        },
      ]);
      return Object.fromEntries(entries);
    },
  };
}

function findSnapshot(event: Fields | undefined): Fields | undefined {
  const told = event?.method === 'account/rateLimits/updated' ? fieldsOf(event.params)?.rateLimits : event?.rate_limits;
  return fieldsOf(told) ?? fieldsOf(fieldsOf(event?.msg ?? event?.payload)?.rate_limits);
}
