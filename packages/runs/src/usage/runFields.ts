/*
 * Reduces a job to the fields that its usage events carry. Free text either goes through
 * scrubbedCode or is only tested for a pattern, and counts of servers become coarse ranges. The
 * functions are independent of each other and read the job without changing it.
 */
import { CHANNEL } from '@vantora/studio-contracts/channel.ts';
import type { JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';

import { isEngine } from '@vantora/agents/engines.ts';
import type { JobRecord } from '../jobRecord.ts';
import { NOT_NOW } from '../runApproval.ts';
import { scrubbedCode } from './scrubbed.ts';

// Numbers and words from fixed lists: never a prompt, a path or anything that the person has written.

export const agentOf = (engine: string) => (isEngine(engine) ? engine : 'custom');
const word = (text: string | undefined) => text && scrubbedCode(text);

/** What every event of a run carries. */
export function runUsageFields(job: JobRecord) {
  const { asleepMs = 0, endedAt, ranAt, resolvedChoice, startedAt } = job;
  // Counts from ranAt where it is known, so time spent waiting to start is left out. With ranAt
  // 4000, endedAt 10000 and 1000 asleep, duration_ms is 6000 and awake_ms 5000. A clock that was
  // set back gives 0, not a negative number.
  const duration = endedAt === undefined ? undefined : Math.max(0, Math.round(endedAt - (ranAt ?? startedAt)));
  return {
    run_id: job.runId,
    agent: agentOf(job.engine),
    kind: job.kind,
    agent_version: word(job.own.agent.said?.have),
    driver: job.kind === 'mcp' ? word(job.from) : undefined,
    model: word(job.model),
    launch_model: word(resolvedChoice?.model),
    effort: job.effort,
    launch_effort: word(resolvedChoice?.effort),
    chat_id: job.chatStart?.id,
    trigger: job.trigger ?? 'person',
    access: job.access,
    abilities: job.abilities?.map(scrubbedCode),
    pill_kinds: job.pillKinds?.map(scrubbedCode),
    sent_from: word(job.sentFrom),
    inspiration_count: job.inspirationCount,
    transition_ask: job.transitionAsk,
    cuts_count: job.cutsCount,
    cuts_slots: job.cutsSlots?.split(',').map(scrubbedCode),
    ...(duration !== undefined && {
      duration_ms: duration,
      asleep_ms: asleepMs,
      awake_ms: Math.max(0, duration - asleepMs),
    }),
  };
}

/** What an ended run still needs of the person; the first that holds. */
export function runWaitingOn({ asyncQuestion, expiredQuestion, log, question }: JobFacts) {
  // An expired question counts like an open one, as the person's answer is still missing.
  const items = [question, asyncQuestion, expiredQuestion].flatMap((open) => open?.items ?? []);
  const needs = log.flatMap((entry) => (entry.kind === 'zentrikKey' ? entry.need : []));
  const lastWords = log.findLast((entry) => entry.kind === 'text');
  const holds = {
    credits: items.some(({ addCredits }) => addCredits) || needs.some((need) => /credits|usage/.test(need)),
    zentrik_key: needs.some((need) => need === 'key' || need === 'new_key'),
    upload: items.some(({ upload }) => upload),
    approval: items.some(({ id, options }) => id === 'approval' && options.some(({ label }) => label === NOT_NOW)),
    question: items.length > 0 || (lastWords?.kind === 'text' && /[?？][\s*_"'”’)]*$/.test(lastWords.text)),
  };
  // Entries keep the order in which holds lists them, so that order is the priority: an approval
  // that also offers credits is told as credits. Without any question, closing words that end in a
  // question mark still count, even with quotes or asterisks after it.
  return { run_waiting_on: Object.entries(holds).find(([, is]) => is)?.[0] ?? 'none' };
}

/**
 * No check at all gives ended, which differs from clean, where a check ran and found nothing. An
 * unchecked one tells its why, or failed if there is none.
 */
export function checkOutcome({ check }: Pick<JobFacts, 'check'>) {
  if (!check) return { outcome: 'ended', problems: 0 };
  if (check.state === 'unchecked') return { outcome: check.why ?? 'failed', reason: check.cause, problems: 0 };
  const problems = check.problems?.length ?? 0;
  return { outcome: problems ? 'problems' : 'clean', problems };
}

/**
 * Names to leave out of the count, among them both the current and the legacy name of the
 * channel's server.
 */
const ownServers = new Set(['vna', 'vna_media', 'vna_computer', CHANNEL.mcpName, CHANNEL.legacyMcpName]);

/** How many servers of their own the person has given the agent, roughly. */
export function mcpServersField(servers: readonly { name: string }[]) {
  // Goes by name alone, so a person's server that bears one of these names is not counted.
  const count = servers.filter(({ name }) => !ownServers.has(name)).length;
  return { mcp_servers: count === 0 ? '0' : count <= 3 ? '1-3' : '4+' };
}
