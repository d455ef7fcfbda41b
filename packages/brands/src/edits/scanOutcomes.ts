/*
 * Reports the end of a kit's scan, with its duration if the start was seen here. `note` hands back
 * the state it was given, so it can sit in the path of any answer; states still in progress pass
 * through unreported.
 */
import { track } from '@vantora/system/reports/track.ts';
import type { ScanState } from '../client/kitShape.ts';

const reasons = ['unscannable', 'timeout', 'empty', 'offline'];

/** Tells the reports how a kit's scan went, once for each kit. */
export function createScanOutcomes(now: () => number = Date.now) {
  const began = new Map<string, number>();
  const told = new Set<string>();
  return {
    started: (kitId: string) => void began.set(kitId, now()),
    note<State extends ScanState>(kitId: string, state: State): State {
      const { reason = '', status } = state;
      if (!['done', 'failed', 'cancelled'].includes(status) || told.has(kitId)) return state;
      told.add(kitId);
      const at = began.get(kitId);
      const fields = at === undefined ? { resumed: true } : { resumed: false, duration_ms: now() - at };
      if (status === 'done') track('desktop_brand_kit_scan_finished', fields);
      else {
        // A reason outside the known list is reported as `other`, so the service's own wording
        // never reaches the reports.
        const why = status === 'cancelled' ? 'stopped' : reasons.includes(reason) ? reason : 'other';
        track('desktop_brand_kit_scan_failed', { outcome: status, reason: why, ...fields });
      }
      return state;
    },
  };
}
