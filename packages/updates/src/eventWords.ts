/*
 * Turns a failure into an `error` event, and an event into a line of the log. The event carries
 * two texts: `message` is the first line of the raw failure, which `summaryOf` logs, and `reason`
 * is the sentence for the person.
 */
import { failureWords } from './failureWords.ts';
import type { UpdateEvent } from './updateEvent.ts';
import { UpdateFailure, failureDetail, spawnProgram, updateFailureCode } from './updateFailure.ts';

export const firstLine = (failure: unknown) =>
  (failure instanceof Error ? failure.message : String(failure)).split('\n')[0]!;

export function errorOf(failure: unknown): UpdateEvent & { type: 'error' } {
  const code = updateFailureCode(failure);
  // Code `other` says nothing by itself, so a missing detail becomes `unknown`; with another code
  // the field is left out.
  const detail = failureDetail(failure) ?? (code === 'other' ? 'unknown' : undefined);
  const program = spawnProgram(failure);
  // Spreading false or undefined adds nothing. The failure's own facts come last and win over
  // `spawn_program` if they name it too.
  const facts = { ...(program && { spawn_program: program }), ...(failure instanceof UpdateFailure && failure.facts) };
  const about = { ...(detail !== undefined && { detail }), facts };
  return { type: 'error', message: firstLine(failure), reason: failureWords(failure), code, ...about };
}

/** A line of the update log, if the event is worth one. */
export function summaryOf(event: UpdateEvent): string | undefined {
  switch (event.type) {
    case 'update-not-available':
      return `check: up to date (${event.current})`;
    case 'update-downloaded':
      return `check: ready to install ${event.version}`;
    case 'rollback-offered':
      return `check: the feed marks this build bad; offering ${event.version}`;
    case 'error':
      return `${event.install ? 'install' : 'check'}: failed (${event.message})`;
    case 'checking':
    case 'install-progress':
      return undefined;
  }
}
