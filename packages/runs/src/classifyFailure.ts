/*
 * Turns what is known of a failed run into a RunFailure: a kind for the app to act on and a
 * sentence that tells the person what to do. There are three ways in: classifyFailure for a
 * process that failed, hiddenFailure for one that answered and yet lacked tools or access, and
 * launchFailure for what was thrown on the way to the agent. classifyFailure looks for a failed
 * start first, then for a halt, and reads the output last. There outputCause reduces facts and
 * words to one cause, and outputFailure picks the sentence for it.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';

import { CODEX_READ_ONLY } from '@vantora/agents/codex/threadFacts.ts';
import { autoModeBlockers } from '@vantora/agents/engineFacts.data.ts';
import { engineLabel, factsOf } from '@vantora/agents/engines.ts';
import { assumedOptOut } from '@vantora/agents/environment/agentEnvironment.ts';
import { LaunchRefusal } from '@vantora/agents/launch/launch.ts';
import { limitReset } from '@vantora/agents/limits/limitReset.ts';
import type { RunFacts } from '@vantora/agents/parsers/runFacts.ts';
import { cleanLine } from './cleanWords.ts';
import { agentName, type JobRecord } from './jobRecord.ts';
import { type OutputCause, askedCommand, claudeErrors, failureWords } from './failureWords.data.ts';

/**
 * Only `engine` and `text` must be there. Whatever else is left out makes the sentence more
 * general, never an error.
 */
export interface FailedRun {
  engine: string;
  /** As the person calls the agent, where they have added it. */
  label?: string;
  /** All that it printed outside its own format, its error output and its last answer. */
  text: string;
  /**
   * What its own format has told. These facts go before the printed words wherever both could name
   * the cause.
   */
  said?: RunFacts;
  /** It came to an answer: then its words are about the work, not about its command line. */
  answered?: boolean;
  /** It never said a word, or came to a halt: at which call, and with which processes below it. */
  halted?: 'silent' | 'hung';
  waitedOn?: string;
  /**
   * An empty list is left out of the failure, as if nothing had been told.
   */
  procs?: RunFailure['procs'];
  /** How far its launcher came, and after how long it asked for the app's tools. */
  startStage?: string;
  /**
   * Undefined means that it never asked for them; 0 would still count as asked.
   */
  toolsListedMs?: number;
  /** Why its own rules of permissions have stopped a call: "mode", or what checks each call. */
  refusedFor?: string;
  /**
   * It works with the app's tools: then an empty list of tools is a failure, and a missing program
   * means the app's own Node.
   */
  harness?: boolean;
  /** It works with a key, so that nobody has to sign in. */
  byKey?: boolean;
  /**
   * Matters for Codex without a key. Anything but "account" is told as the limit of the plan.
   */
  codexPays?: 'plan' | 'account' | undefined;
  env?: NodeJS.ProcessEnv;
  spawnError?: Error;
  /**
   * Named in the last-resort sentence alone, and not when it is 0 or null.
   */
  code?: number | null;
  /** What is known better than its words say. */
  cause?: OutputCause;
}

/**
 * The branches below leave out the engine; their callers add it in one place.
 */
type Told = Omit<RunFailure, 'engine'>;

/**
 * Counted from the end, where a process tells why it stopped: of 5000 characters the last 2000
 * stay.
 */
const keptDetail = 2000;

/** A provider's words about a key that it was given. An agent that nobody has signed in to asks for that instead. */
const saysKey =
  /^(?![^]*log ?in)[^]*(?:\b(?:invalid|incorrect) (?:x-)?api[ -_]?key|authentication failed with provider)/i;

/**
 * From the surest source to the weakest: a cause handed in, a call left unjudged, the error that
 * the agent names itself, and only then its words. Undefined means that nothing was recognised,
 * which outputFailure answers with the agent's own line.
 */
export function outputCause({ answered, cause, engine, said = {}, text }: FailedRun): OutputCause | undefined {
  if (cause) return cause;
  if (said.unjudged) return 'no-auto';
  // The status may be known without being printed. With 529 and "Overloaded" the patterns get "API
  // Error: 529 Overloaded", which fits "server-error"; the bare word would fit nothing.
  const words = said.status && !text.includes(String(said.status)) ? `API Error: ${said.status} ${text}` : text;
  // An entry marked `atStart` is passed over once the agent has answered: "please update" in an
  // answer is about the work, not about the agent's version.
  const fits = ({ atStart, engine: only, words: pattern }: (typeof failureWords)[number]) =>
    (!only || only === engine) && !(atStart && answered) && pattern.test(words);
  // A name that claudeErrors does not know falls through to the patterns. Their order decides,
  // since one text can fit several.
  return claudeErrors[said.error ?? ''] ?? failureWords.find(fits)?.cause;
}

/** Words about a lost sign-in may also name an update. */
export const speaksOfSignIn = ({ text }: FailedRun): boolean =>
  failureWords.some(({ cause, words }) => cause === 'signed-out' && words.test(text));

/** Why a run failed, in a sentence that says what the person can do. */
export function classifyFailure(run: FailedRun): RunFailure {
  const { engine, halted, spawnError, text } = run;
  const detail = text.trim().slice(-keptDetail);
  // A process that could not be started has no output worth reading, and one that was halted may
  // have printed anything, so both go before the search for words.
  const told = spawnError ? startFailure(run, spawnError) : halted ? hangFailure(run) : outputFailure(run);
  return { engine, ...(detail && { detail }), ...told };
}

/** A run that came to its answer, and still could not have done its work. */
export function hiddenFailure(run: FailedRun & { reply?: string }, access: string | undefined): RunFailure | undefined {
  const { engine, harness, refusedFor, reply, said = {}, text } = run;
  // OpenCode asks nobody, refuses itself and then ends without a word.
  if (engine === 'opencode' && !reply && /permission requested: .*auto-rejecting/.test(text)) {
    const message =
      'OpenCode stopped because it may not work outside the project. Choose Full access in Settings to let it.';
    return { kind: 'needs-access', engine, message, needsFullAccess: true };
  }
  // Only a list that is there and empty counts. Without a list nothing is known, and the run
  // passes.
  if (harness && said.tools?.length === 0) {
    return { kind: 'no-mod-tools', engine, message: 'The agent started without its tools. Send the request again.' };
  }
  // A mode that was not told is taken as "auto", so that silence is no failure. It takes another
  // mode, such as "default", to count as lost.
  const lostAuto = factsOf(engine)?.hasAutoMode && access === 'auto' && (said.permissionMode ?? 'auto') !== 'auto';
  // Losing Auto mode alone is not reported: a call must have been stopped by it too.
  return lostAuto && refusedFor ? { engine, ...autoUnavailable(run) } : undefined;
}

const labelOf = ({ engine, label }: Pick<FailedRun, 'engine' | 'label'>) => label ?? engineLabel(engine);

function autoUnavailable({ engine, env = {}, refusedFor }: FailedRun): Told {
  // DO_NOT_TRACK does not count where the variable named by `assumedOptOut` is set as well. The
  // search then goes on to the next name, so another blocker is still found.
  const blocker = autoModeBlockers.find((name) => env[name] && !(name === 'DO_NOT_TRACK' && env[assumedOptOut]));
  // The refused mode goes first: then a variable in the shell is not blamed, even if one is set.
  const why =
    refusedFor === 'mode'
      ? 'it is switched off for this account or project. Choose Full access in Settings to let it run them.'
      : blocker
        ? `${blocker} is set in your shell. Remove it and restart Vantora, or choose Full access in Settings.`
        : "its safety check can't run on this computer. Choose Full access in Settings to let it run them.";
  // hiddenFailure comes here only for engines with an Auto mode. By way of the cause "no-auto"
  // others can come too, and for them `why` is not used.
  const message = factsOf(engine)?.hasAutoMode
    ? `${engineLabel(engine)}'s Auto mode refused these steps because ${why}`
    : `${engineLabel(engine)} cannot decide by itself what is safe on this account. Choose Full access in Settings to let it work.`;
  return { kind: 'auto-unavailable', message, needsFullAccess: true };
}

function outputFailure(run: FailedRun): Told {
  const { byKey, code, engine, said = {}, text } = run;
  const label = labelOf(run);
  // An engine without facts still gets its sentence, just without a command to sign in or to
  // update.
  const { program, signInCommand, update: own } = factsOf(engine) ?? {};
  // The command as one would type it: the program, then its own words for updating, joined by
  // spaces. Without such words `update` is undefined, and spreading it below adds nothing.
  const update = own && { update: [program, ...own.own].join(' ') };
  const again = 'then send the request again.';
  // Its own words on the way there may speak of anything.
  if (text.includes(CODEX_READ_ONLY))
    return { kind: 'codex-policy-read-only', message: CODEX_READ_ONLY, notTaken: true };
  const cause = outputCause(run);
  switch (cause) {
    case 'signed-out':
      // "Incorrect API key provided" means a refused key, but "Invalid API key · Please run
      // /login" asks for a sign-in, so `saysKey` lets it go. A run with a key has no sign-in to
      // renew, whatever the words are.
      return byKey || saysKey.test(text)
        ? {
            kind: 'key-refused',
            message: `${label}’s service refused its API key. Check the key, or choose another way to pay in Settings.`,
          }
        : {
            kind: cause,
            message: `${label} is signed out. Sign in again, then send the request once more.`,
            signIn: signInCommand,
          };
    case 'no-credit':
      return { kind: cause, message: outOfCredit(run, label) };
    case 'usage-limit': {
      const message = `${label} has reached its usage limit. Wait until it resets, or choose another agent.`;
      // A reset time that the agent told as a fact wins over one searched for in its text.
      return { kind: cause, message, ...(said.resetsAt ? { resetsAt: said.resetsAt } : limitReset(text)) };
    }
    case 'needs-access': {
      // From "command(git push)" this takes "git push". The pattern reaches to the last bracket of
      // the line, so brackets within the command stay in it. Without a match the person can still
      // choose Full access.
      const command = factsOf(engine)?.approvesCommands && askedCommand.exec(text)?.[1];
      const message = `${label} stopped because it may not run a command. Allow it, or choose Full access in Settings.`;
      return { kind: cause, message, needsFullAccess: true, ...(command && { command }) };
    }
    case 'model-unavailable':
      // No kind of its own: the sentence says all, and the app treats it as any other failure.
      return { kind: 'failed', message: `${label} cannot use the chosen model. Choose another one, ${again}` };
    case 'network':
      return { kind: cause, message: `${label} could not reach its service. Check the connection, ${again}` };
    case 'unsent':
      return { kind: 'failed', message: `${label} stopped because Vantora couldn't send its model call. Try again.` };
    case 'server-error':
      return { kind: 'failed', message: `${label}’s service has trouble at the moment. Try again in a few minutes.` };
    case 'too-old':
      return {
        kind: cause,
        message: `This ${label} is too old for Vantora. Update it, ${again}`,
        ...update,
        ...(said.have && { have: said.have }),
      };
    case 'too-old-for-auto':
      return {
        kind: cause,
        message: `Update ${label} to let it work in Auto mode, or choose Full access in Settings.`,
        ...update,
      };
    case 'behind-data':
      return {
        kind: cause,
        message: `A newer ${label} has used this computer’s data, and this one cannot read it. Update it, ${again}`,
        ...update,
      };
    case 'opencode-wrong-flag':
      return {
        kind: cause,
        message: `This OpenCode does not know an option that Vantora needs. Update it, ${again}`,
        ...update,
      };
    case 'codex-history-damaged':
      return {
        kind: cause,
        message: 'Codex cannot read what was said in this chat any more. Start a new chat to go on.',
      };
    case 'no-auto':
      return autoUnavailable(run);
    case 'lost-session':
    case 'refused-option':
    case undefined:
      // Asked only after no cause with a sentence of its own was found, so a provider's "out of
      // credit" is still told as that.
      if (said.provider) return providerRefusal(text);
      // The agent's first line with words in it, cut to 300 characters, is the message. If nothing
      // is left of the text, the sentence names the exit code, as in "(code 1)".
      return {
        kind: 'failed',
        ...(said.code && { failureKind: said.code }),
        message:
          cleanLine(text, 300) ||
          `${label} stopped in the middle of its work${code ? ` (code ${code})` : ''}. Send the request again to go on.`,
      };
  }
}

/** What the person can do about it depends on who pays. */
function outOfCredit({ byKey, codexPays, engine, env }: FailedRun, label: string): string {
  // With a key, neither the plan nor the account is meant, and Codex gets the general advice at
  // the end.
  if (engine === 'codex' && !byKey)
    return codexPays === 'account'
      ? 'Your OpenAI account is out of credit. Add credit at https://platform.openai.com/settings/organization/billing.'
      : "Your ChatGPT plan's Codex limit is used up. See it at https://chatgpt.com/codex/settings/usage.";
  if (engine === 'quor')
    return 'Your Vantora plan has no credits left. Wait for the next month, or add a Zentrik API key in Settings.';
  // Another base URL means that somebody else takes the payment, so the maker's billing page would
  // mislead. A blank value counts as not set.
  const isAtMaker = engine === 'claude' && !env?.ANTHROPIC_BASE_URL?.trim();
  return `${label} is out of credit. ${
    isAtMaker
      ? 'Add credit at https://console.anthropic.com/settings/billing, or bill runs to your Claude plan in Settings.'
      : "Add credit to that key's account."
  }`;
}

function providerRefusal(text: string): Told {
  // Only the first line, without its full stop, because the sentence adds one: "Model is blocked."
  // and a second line of details become "refused this request: Model is blocked."
  const reason = text.trim().split('\n')[0]!.trim().replace(/\.$/, '') || 'it gave no reason';
  const message = `Your model provider refused this request: ${reason}. Pick another model or check the provider.`;
  return { kind: 'failed', failureKind: 'provider-refused', message };
}

function hangFailure({ halted, procs, startStage, toolsListedMs, waitedOn, ...run }: FailedRun): Told {
  const label = labelOf(run);
  // Spread into both results, so that an empty list leaves no `procs` behind.
  const facts = procs?.length ? { procs } : {};
  if (halted === 'silent') {
    const message = `${label} did not begin to work. Send the request again, or choose another agent.`;
    // 2900 ms are told as 2 whole seconds. If the tools were never asked for, the stage that the
    // launcher reached tells more.
    const start =
      toolsListedMs === undefined
        ? { toolsListed: false, startStage }
        : { toolsListed: true, toolsListedS: Math.floor(toolsListedMs / 1000) };
    return { kind: 'hung', failureKind: 'silent-start', message, notTaken: true, ...facts, ...start };
  }
  const where = waitedOn ? ` while it waited for “${cleanLine(waitedOn, 60)}”` : '';
  // Unlike the silent start, this carries no `notTaken`: the agent had begun, so the request may
  // have been worked on.
  return {
    kind: 'hung',
    message: `${label} stopped answering${where}, so it was ended. Send the request again to go on.`,
    ...facts,
  };
}

function startFailure({ harness, ...run }: FailedRun, failure: Error): Told {
  const label = labelOf(run);
  const facts = { stage: 'spawn', notTaken: true } as const;
  // Asked before the error code: a message about the folder is shown word for word, even with
  // ENOENT, and is not told as a missing program.
  if (failure.message.startsWith('The folder')) return { kind: 'failed', message: failure.message, ...facts };
  if (codeOf(failure) !== 'ENOENT')
    return { kind: 'failed', message: `${label} could not be started: ${failure.message}`, ...facts };
  const missing = { ...facts, missingFile: 'program' };
  return harness
    ? { kind: 'app-node-unusable', message: "The Vantora agent couldn't start: its own Node is missing.", ...missing }
    : { kind: 'not-installed', message: `${label} is not installed.`, ...missing };
}

/** What was thrown on the way to the agent, which an earlier turn of the job may have reached. */
export function launchFailure(job: Pick<JobRecord, 'engine' | 'own'>, failure: unknown): RunFailure {
  // Set only while the agent holds no conversation of this job. Otherwise the field is left out,
  // not set to false.
  const notTaken = !job.own.conversation.isHeld && { notTaken: true as const };
  const facts = { kind: 'failed', engine: job.engine, stage: 'launch', ...notTaken } as const;
  const { cause, message } = failure as Error;
  // The full disk may be wrapped by other errors, so the failure, its cause and the cause of that
  // are asked, and no deeper. EDQUOT, a used-up quota, counts as full.
  if (
    [failure, cause, (cause as Error | undefined)?.cause].some((one) => /^E(?:NOSPC|DQUOT)$/.test(codeOf(one) ?? ''))
  ) {
    return { ...facts, kind: 'disk', message: 'The disk is full. Free some space and send the request again.' };
  }
  // A Refusal is already worded for the person and gets no prefix. The facts of a LaunchRefusal
  // come last and so replace a kind or stage set above.
  if (failure instanceof Refusal) return { ...facts, message, ...(failure instanceof LaunchRefusal && failure.facts) };
  return { ...facts, message: `${agentName(job)} could not be started: ${message}` };
}
