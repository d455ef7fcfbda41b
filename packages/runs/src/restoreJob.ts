import type { Folder } from '@vantora/studio-contracts/units.ts';

import { type Fields, textOf } from '@vantora/agents/parsers/parser.ts';
import { type JobRecord, newOwn } from './jobRecord.ts';
import { readLoggedJob } from './jobSchema.ts';

/** An ended job from a line of its project's log; nothing for another line. `ranHere`: this computer wrote it. */
export function restoreJob(logged: Fields, project: Folder, ranHere: boolean): JobRecord | undefined {
  const read = readLoggedJob(logged);
  if (!read) return undefined;
  const own = newOwn();
  const writtenIn = textOf(logged.projectPath);
  own.logged = { ranIn: textOf(logged.ranIn) || writtenIn, writtenIn, reopens: ranHere && logged.reopens === true };
  const job: JobRecord = { ...read, projectPath: project, own };
  if (logged.motion && !job.motion) job.notice ??= 'The options this answer offered could not be shown again.';
  if (ranHere) return job;
  // Its conversation and its undo lie on another computer, and a command that it names is a stranger's.
  const { heldUntil: _held, referenceChanges: _changes, sessionId: _session, failure, ...shown } = job;
  delete shown.reviewCompletion; // nor may it resolve comments in the person's name
  const told = failure && { kind: failure.kind, engine: job.engine, message: failure.message };
  return { ...shown, ...(told && { failure: told }), shipped: true };
}
