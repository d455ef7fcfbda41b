import { currentApiOperation } from './withApiOperation.ts';

/**
 * For `withFileLock` on the folder of the projects: tells with the call that waited how long it stood in the line, how
 * many were before it, and at what.
 */
export function noteHomeQueue(waitedMs: number, kindsAhead: readonly string[], countAhead: number): void {
  const fields = currentApiOperation()?.fields;
  if (!fields) return;
  const { home_queue_ms: waited = 0, home_queue_ahead_max: most = 0, home_queue_kind: before = 'none' } = fields;
  const kinds = new Set([...kindsAhead, ...(before === 'none' ? [] : [String(before)])]);
  fields.home_queue_ms = Number(waited) + waitedMs;
  fields.home_queue_ahead_max = Math.max(Number(most), countAhead);
  fields.home_queue_kind = kinds.size > 1 ? 'mixed' : ([...kinds][0] ?? 'none');
}
