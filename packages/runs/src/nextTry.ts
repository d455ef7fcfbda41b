import type { ProgramFeatures } from '@vantora/agents/commandLines/runOptions.ts';
import { LaunchRefusal } from '@vantora/agents/launch/launch.ts';
import { engineLabel, factsOf } from '@vantora/agents/engines.ts';
import { modelLabel } from '@vantora/agents/models.data.ts';
import { CUT_REPLY } from '@vantora/agents/parsers/quor.ts';
import { isOnline } from '@vantora/system/http/isOnline.ts';
import { setTimeout as wait } from 'node:timers/promises';

import type { AttemptEnd } from './attempt.ts';
import { outputCause, speaksOfSignIn } from './classifyFailure.ts';
import type { JobRecord } from './jobRecord.ts';
import { takeUntold } from './offerSteers.ts';
import { continuePrompt } from './prompt/buildPrompt.ts';

/** What an agent is given next. */
export interface Turn {
  prompt: string;
  resume?: string;
}

/** What is tried at most once for a job. */
export type Tried = Set<'option' | 'anew' | 'edits-only' | 'past-cut' | 'floor' | 'retry'>;

const retryPauseMs = 3000;
const offlineWaitMs = 10 * 60_000;

interface TryParts {
  tried: Tried;
  /** The request for an agent that has heard nothing yet. */
  anew: () => Promise<Turn>;
  /** The installed program does not know an option. */
  lacks: (features: ProgramFeatures) => Promise<void>;
  /** Answers whether the program is a newer one now. */
  renew: () => Promise<boolean>;
  publish: (job: JobRecord) => void;
}

/** Another turn after a failed one, where it can help. Nothing: the run has failed. */
export async function nextTry(job: JobRecord, end: AttemptEnd, parts: TryParts): Promise<Turn | undefined> {
  const { anew, lacks, publish, renew, tried } = parts;
  if (end.spawnError || end.halted) return undefined;
  const first = (kind: Parameters<Tried['add']>[0]) => !tried.has(kind) && Boolean(tried.add(kind));
  const again: Turn = { prompt: end.prompt, resume: end.resumed };
  // What it has done already is not asked for again.
  const onward = (): Turn => {
    if (!job.sessionId || !job.own.conversation.isHeld) return again;
    const { notes = [] } = takeUntold(job) ?? {}; // the words that go on name every correction
    return { prompt: [continuePrompt(job.instruction, job.steers), ...notes].join('\n\n'), resume: job.sessionId };
  };
  const cause = outputCause(end);

  if (cause === 'refused-option' && first('option')) {
    const refused = refusedOption(job.engine, end.text);
    await lacks(refused.lacks);
    job.notice = refused.notice ?? job.notice;
    return again;
  }
  if (cause === 'lost-session' && end.resumed && first('anew')) {
    job.sessionId = undefined;
    return anew();
  }
  if (cause === 'no-auto' && job.engine === 'agy' && first('edits-only')) {
    job.accessNote = 'Antigravity has no Auto mode on this account, so it edits files and asks before each command.';
    return again;
  }
  if (end.text.includes(CUT_REPLY) && job.sessionId && first('past-cut')) return onward();
  if ((cause === 'too-old' || cause === 'behind-data') && first('floor')) {
    const isRenewed = await renew().catch((failure: unknown) => {
      if (!(failure instanceof LaunchRefusal) || job.engine !== 'claude' || !speaksOfSignIn(end)) throw failure;
      end.cause = 'signed-out';
      job.notice = 'The update failed.';
      return false;
    });
    return isRenewed ? onward() : undefined;
  }
  // A program that the person has added would begin its work a second time.
  const isCutOff = (cause === 'network' || cause === 'server-error') && !job.own.request.program;
  if (isCutOff && !tried.has('anew') && first('retry')) {
    const { notice } = job;
    job.retried = true;
    job.notice = 'The connection broke off, so this goes on after a moment.';
    publish(job);
    await pause(cause === 'network', job.own.stopping.signal);
    job.notice = notice;
    return onward();
  }
  if (
    cause === 'model-unavailable' &&
    factsOf(job.engine)?.tellsModel &&
    job.model &&
    !tried.has('anew') &&
    first('retry')
  ) {
    job.retried = true;
    job.own.agent.refusal = { asked: job.model, why: refusalWhy(end.text) };
    job.notice = `${modelLabel(job.model) ?? job.model} couldn't be used, so this runs on Default.`;
    job.model = undefined;
    return onward();
  }
  return undefined;
}

function refusedOption(engine: string, text: string): { lacks: ProgramFeatures; notice?: string } {
  if (engine === 'openclaw') {
    const notice = "This OpenClaw can't load Vantora skills, so this request ran without them.";
    return { lacks: { withoutConfigFile: true }, notice };
  }
  const notice =
    'Claude Code is too old to show its thinking, so this request shows its words only. Update Claude Code to see it.';
  return { lacks: text.includes('--thinking-display') ? { withoutThinking: true } : { withoutPartial: true }, notice };
}

/** A computer that had a network when the app started and has none now will soon have one again. */
const wasOnline = isOnline();

async function pause(forNetwork: boolean, signal: AbortSignal): Promise<void> {
  const until = Date.now() + offlineWaitMs;
  do await wait(retryPauseMs, undefined, { signal });
  while (forNetwork && wasOnline && !isOnline() && Date.now() < until);
}

function refusalWhy(text: string): 'account' | 'old-cli' | 'other' {
  if (/\b(?:update|upgrade|newer version)\b/i.test(text)) return 'old-cli';
  return /\b(?:access|account|plan|organi[sz]ation)\b/i.test(text) ? 'account' : 'other';
}

/** Tells what the agent really worked with, where that is not what the person chose. */
export function noteApplied(job: JobRecord, { effort, fastState, model }: NonNullable<AttemptEnd['said']>): void {
  const applied = { model: model ?? job.model, effort: effort ?? job.effort };
  if (applied.model || applied.effort) job.resolvedChoice = JSON.parse(JSON.stringify(applied)) as typeof applied;
  if (job.fast && fastState && fastState !== 'on') job.fastRefused = true;
  const { refusal } = job.own.agent;
  const { asked = job.model, why = 'account' } = refusal ?? {};
  if (refusal && why === 'account' && model !== asked) job.refusedPick = asked;
  const [wanted, used] = [asked && (modelLabel(asked) ?? asked), model && modelLabel(model)];
  if (!factsOf(job.engine)?.tellsModel || !wanted || wanted === 'Default' || !used || (wanted === used && !refusal))
    return;
  if (wanted === used) {
    job.notice = undefined;
    return;
  }
  if (why === 'account') job.refusedPick = asked;
  const label = engineLabel(job.engine);
  job.notice = {
    'old-cli': `This ${label} is too old for ${wanted}, so this ran on ${used}. Update ${label} to use ${wanted}.`,
    other: `${wanted} couldn't be used just now, so this ran on ${used}.`,
    account: `${wanted} isn't available on this account, so this used Default (${used}).`,
  }[why];
}
