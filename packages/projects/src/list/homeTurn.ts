import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { noteHomeQueue } from '@vantora/system/reports/noteHomeQueue.ts';

export type HomeTurn = 'import' | 'undo' | 'follow' | 'rename' | 'relocate' | 'search';

/** Only a name to queue up under: the projects of one list lie in many folders. */
const home = '/vantora-home';

/**
 * Whatever changes which folders are the person's projects does so alone. Inside a turn the next one begins at once.
 * Nothing that takes long belongs here: copy first, and take the turn to put the copy in place.
 */
export function inHomeTurn<Result>(kind: HomeTurn, work: () => Promise<Result>): Promise<Result> {
  return withFileLock(home, work, { kind, onWait: noteHomeQueue });
}
