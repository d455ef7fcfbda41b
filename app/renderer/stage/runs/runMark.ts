/*
 * Turns the state of an agent's job into the kind and label of its mark, or null for none. It
 * keeps no timer: an ended job's mark carries `expiresAt`, and the caller has to ask again then.
 * Passing `now` fixes the clock.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

interface RunMark {
  kind: 'queued' | 'asking' | 'working' | 'done' | 'failed';
  label: string;
  /** An end is told for a moment alone. */
  expiresAt?: Epoch;
}

/** Milliseconds. */
export const END_STAYS = 6_000;

/** What stands beside a thing of the picture while an agent has it, and shortly after. */
export function runMark(job: AgentJob, now: Epoch = Date.now()): RunMark | null {
  const { activity, endedAt, permission, queuePlace } = job;
  const state = jobState(job);
  switch (state) {
    case 'waiting':
      return null;
    case 'queued':
      return { kind: 'queued', label: inLine(queuePlace) };
    case 'asking':
      return { kind: 'asking', label: permission?.tool ?? 'Asks you' };
    case 'working':
      // An empty activity falls back too, which `??` would let through.
      return { kind: 'working', label: activity || 'Working' };
    case 'done':
    case 'failed':
    case 'stopped': {
      // A job without an end time counts as ended at 0, long past, so it gets no mark.
      const expiresAt = (endedAt ?? 0) + END_STAYS;
      if (now >= expiresAt) return null;
      if (state === 'done') return { kind: 'done', label: 'Done', expiresAt };
      // A stopped run shares the kind of a failed one; the label tells them apart.
      return { kind: 'failed', label: state === 'failed' ? 'Failed' : 'Stopped', expiresAt };
    }
  }
}

/**
 * The rule `other` is left out and falls back to "th": 2 gives 2nd, 21 gives 21st, but 11 gives
 * 11th.
 */
const endings: Partial<Record<Intl.LDMLPluralRule, string>> = { one: 'st', two: 'nd', few: 'rd' };
const rules = new Intl.PluralRules('en', { type: 'ordinal' });

function inLine(place: number | undefined): string {
  if (place === undefined) return 'In line';
  return `${place === 1 ? 'Next' : `${place}${endings[rules.select(place)] ?? 'th'}`} in line`;
}
