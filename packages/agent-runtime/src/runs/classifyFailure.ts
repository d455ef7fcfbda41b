/*
 * Turns the facts about a failed agent run into one RunFailure: a kind, a message for the person
 * and the tail of the output as detail. classifyFailure weighs the evidence in a fixed order: a
 * process that could not be started, then a halt, then the cause that outputCause finds. When no
 * cause with advice of its own turns up, the agent's words or its exit code make up the message.
 */
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';

import { engineLabel, factsOf } from '../agents/engines.ts';
import { cleanLine } from './cleanWords.ts';
import { type OutputCause, failureWords } from './failureWords.data.ts';

export interface FailedRun {
  engine: string;
  /** All that it printed outside its own format, its error output and its last answer. */
  text: string;
  /** It came to an answer: then its words are about the work, not about its command line. */
  answered?: boolean;
  halted?: 'silent' | 'hung';
  /** Told by the engine itself. */
  cause?: OutputCause;
  resetsAt?: Epoch;
  spawnError?: Error;
  code?: number | null;
}

const keptDetail = 2000;

/**
 * The cause told by the engine wins over any reading of its words. Otherwise the first fitting
 * entry of failureWords decides, so the order of that list matters. An entry marked atStart is
 * passed over once the run has answered.
 */
export function outputCause({ answered, cause, engine, text }: FailedRun): OutputCause | undefined {
  const fits = ({ atStart, engine: only, words }: (typeof failureWords)[number]) =>
    (!only || only === engine) && !(atStart && answered) && words.test(text);
  return cause ?? failureWords.find(fits)?.cause;
}

/** Why a run failed, in a sentence that says what the person can do. */
export function classifyFailure(run: FailedRun): RunFailure {
  const { engine, spawnError, text } = run;
  const label = engineLabel(engine);
  const detail = text.trim().slice(-keptDetail);
  const tell = (kind: string, message: string, more: Partial<RunFailure> = {}): RunFailure => ({
    kind,
    engine,
    message,
    ...(detail && { detail }),
    ...more,
  });
  if (spawnError) return startFailure(spawnError, tell, label);
  if (run.halted === 'hung') {
    return tell('hung', `${label} stopped answering, so it was ended. Send the request again to go on.`);
  }
  // Only 'silent' gets this far, since 'hung' has returned above. The output is not searched for a
  // cause in either case.
  if (run.halted) {
    return tell('failed', `${label} did not begin to work. Send the request again, or choose another agent.`, {
      notTaken: true,
    });
  }
  switch (outputCause(run)) {
    case 'signed-out':
      return tell('signed-out', `${label} is signed out. Sign in again, then send the request once more.`, {
        signIn: factsOf(engine)?.signInCommand,
      });
    case 'usage-limit':
      // A reset time from the engine is preferred; resetOf searches the text only without one, and
      // may add nothing.
      return tell(
        'usage-limit',
        `${label} has reached its usage limit. Wait until it resets, or choose another agent.`,
        run.resetsAt ? { resetsAt: run.resetsAt } : resetOf(text),
      );
    case 'model-unavailable':
      return tell('failed', `${label} cannot use the chosen model. Choose another one, then send the request again.`);
    case 'network':
      return tell(
        'network',
        `${label} could not reach its service. Check the connection, then send the request again.`,
      );
    case 'server-error':
      return tell('failed', `${label}’s service has trouble at the moment. Try again in a few minutes.`);
    case 'too-old':
      return tell('too-old', `This ${label} is too old for Vantora. Update it, then send the request again.`);
    case 'no-auto':
      return tell(
        'auto-unavailable',
        `${label} cannot decide by itself what is safe on this account. Choose Full access in Settings to let it work.`,
        {
          needsFullAccess: true,
        },
      );
    // These causes have no advice of their own, so the output itself becomes the message, and
    // endWords steps in when cleanLine leaves nothing.
    case 'lost-session':
    case 'thinking-flag':
    case undefined:
      return tell('failed', cleanLine(text, 300) || endWords(label, run.code));
  }
}

function startFailure(
  failure: Error,
  tell: (kind: string, message: string, more?: Partial<RunFailure>) => RunFailure,
  label: string,
): RunFailure {
  // ENOENT alone does not prove that the program is missing: a failure about the folder can carry
  // it too. The start of the message tells them apart, so rewording it where it is thrown would
  // change the result here.
  const missing = (failure as NodeJS.ErrnoException).code === 'ENOENT';
  const folderGone = failure.message.startsWith('The folder');
  const more = { stage: 'spawn', notTaken: true } as const;
  if (missing && !folderGone)
    return tell('not-installed', `${label} is not installed.`, { ...more, missingFile: 'program' });
  return tell('failed', folderGone ? failure.message : `${label} could not be started: ${failure.message}`, more);
}

/**
 * A code of 0, null or undefined is left out of the sentence; 137 would add "(code 137)".
 */
function endWords(label: string, code: number | null | undefined): string {
  return `${label} stopped in the middle of its work${code ? ` (code ${code})` : ''}. Send the request again to go on.`;
}

/** Some agents add the time to their words, as "limit reached|1767225600". */
function resetOf(text: string): { resets?: string; resetsAt?: Epoch } {
  // Ten digits are seconds and Epoch counts milliseconds, so 1767225600 becomes 1767225600000.
  const stamp = /limit reached\|(\d{10})\b/i.exec(text)?.[1];
  if (stamp) return { resetsAt: Number(stamp) * 1000 };
  // Without a stamp the words are kept as they stand: "resets at 5pm." gives "5pm", since the
  // match ends at a full stop, a middle dot or a line break.
  const words = /resets? (?:at |on |in )?([^\n.·]{2,60})/i.exec(text)?.[1]?.trim();
  return words ? { resets: words } : {};
}
