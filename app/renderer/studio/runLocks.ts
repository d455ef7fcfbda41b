/** What keeps the person from editing. `own`: an agent of the app is writing. */
type LockReason = 'gone' | 'outside' | 'own';

export interface RunLockInputs {
  /** A program outside the app works in the project. */
  outside: boolean;
  /** A run has begun to change the film, and goes on. */
  runWrote: boolean;
  /** That run waits for an answer. */
  runWaiting?: boolean;
  gone?: boolean;
  /** The first pictures are still being built. */
  building?: boolean;
}

export interface RunLocks {
  timelineLocked: boolean;
  /** Panels and keys too. */
  writeLocked: boolean;
  playbackLocked: boolean;
  runEditing: boolean;
  runWaiting: boolean;
  lockReason: LockReason;
  /** The sentence that refuses an edit, or null. */
  refused: string | null;
}

const refusals: Record<LockReason, string> = {
  gone: 'This project’s folder is gone, so nothing can be edited.',
  outside: 'Another app is editing this film. Edit again when it has finished.',
  own: 'An agent is editing this film. Edit again when it has finished, or stop it.',
};

export function runLockState({
  outside,
  runWrote,
  runWaiting = false,
  gone = false,
  building = false,
}: RunLockInputs): RunLocks {
  const writeLocked = building || outside || gone;
  const timelineLocked = writeLocked || runWrote;
  const lockReason = gone ? 'gone' : outside ? 'outside' : 'own';
  const runEditing = runWrote && !writeLocked;
  return {
    timelineLocked,
    writeLocked,
    playbackLocked: writeLocked,
    runEditing,
    runWaiting: runEditing && runWaiting,
    lockReason,
    refused: timelineLocked ? refusals[lockReason] : null,
  };
}
