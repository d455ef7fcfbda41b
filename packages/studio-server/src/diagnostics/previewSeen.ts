/*
 * Watches the player's own requests for the preview page and sums them up as one state. The
 * middleware notes each request while it is open and its status once it ends, and `state` reads
 * those notes, putting open requests before the last answer.
 */
import { AGENT_PARAM, CAPTURE_PARAM } from '@vantora/core/marks.ts';
import type { MiddlewareHandler } from 'hono';
import { currentOperation, type OperationRecord } from './operations.ts';

export type PreviewServerState =
  | { state: 'none' | 'answered' }
  | { state: 'refused'; status: number }
  | { state: 'building'; waitS: number; open: number; step?: string; stepS?: number; stepKb?: number };

const playerPage = /^\/api\/projects\/[^/]+\/preview(?:\/~[\w-]{43})?\/?$/;

/** What became of the player's requests for its film: a report on a preview that never came can say whose fault it was. */
export function createPreviewSeen(now: () => number = Date.now) {
  const open = new Set<{ at: number; operation: OperationRecord | undefined }>();
  let askedAt = -Infinity;
  let status: number | undefined;

  const middleware: MiddlewareHandler = async (context, next) => {
    const isHidden = [CAPTURE_PARAM, AGENT_PARAM].some((name) => context.req.query(name) !== undefined);
    if (context.req.method !== 'GET' || !playerPage.test(context.req.path) || isHidden) return next();
    // The operation is the live record, not a copy, so `state` sees the stage that the request has
    // reached by then. It is undefined unless this runs inside the diagnostics middleware.
    const request = { at: (askedAt = now()), operation: currentOperation() };
    open.add(request);
    return next().finally(() => {
      open.delete(request);
      // A request that ends without a response counts as 500.
      status = context.finalized ? context.res.status : 500;
    });
  };
  const askedSince = (ms: number) => now() - askedAt <= ms;
  const secondsSince = (at: number) => Math.round((now() - at) / 1000);

  return {
    middleware,
    askedSince,
    forget() {
      open.clear();
      askedAt = -Infinity;
      status = undefined;
    },
    state(windowMs: number): PreviewServerState {
      // A Set keeps insertion order, so the first entry has waited longest.
      const [oldest] = open;
      if (oldest) {
        const { at, operation } = oldest;
        return {
          state: 'building',
          waitS: secondsSince(at),
          open: open.size,
          ...(operation && { step: operation.stage, stepS: secondsSince(operation.stage_started_ms) }),
          ...(operation?.input_bytes && { stepKb: Math.round(operation.input_bytes / 1024) }),
        };
      }
      // Before any request `askedAt` is -Infinity, which lies outside every finite window.
      if (status === undefined || !askedSince(windowMs)) return { state: 'none' };
      return status < 400 ? { state: 'answered' } : { state: 'refused', status };
    },
  };
}
