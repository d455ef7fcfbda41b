import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';

export interface FailedUpdate {
  /** "check" or "install". */
  operation: string;
  reason: string;
  detail?: string;
  note?: string;
  /** The app tried by itself, unasked. */
  background: boolean;
}

const checksBeforeTelling = 3;

/** Tells of each kind of failed update once a launch. A computer that is offline, or one check that slips, is no news. */
export function createUpdateFailures(isOnline: () => boolean, tell = { track, noteError }) {
  const [tracked, reported] = [new Set<string>(), new Set<string>()];
  let failedChecks = 0;

  return {
    /** `facts`: for the report alone. */
    failed(failure: FailedUpdate, facts: Record<string, unknown> = {}): void {
      const { operation, reason, detail = '', background } = failure;
      if (operation === 'check' && (!isOnline() || (background && ++failedChecks < checksBeforeTelling))) return;
      const key = [operation, reason, detail].join(':');
      if (background && !tracked.has(key)) {
        tracked.add(key);
        tell.track('desktop_update_failed', { ...failure, online: isOnline() });
      }
      if (!reported.has(key))
        tell.noteError(new Error(`The update failed: ${key}`), 'update', { operation, reason, detail, ...facts });
      reported.add(key);
    },
    /** The feed has answered. */
    answered: () => void (failedChecks = 0),
  };
}

export type UpdateFailures = ReturnType<typeof createUpdateFailures>;
