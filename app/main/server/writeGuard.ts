import { MEDIA_IMPORT_BYTES } from '@vantora/core/limits.ts';
import { WRITE_TOKEN_HEADER } from '@vantora/studio-contracts/history/write.ts';
import type { MiddlewareHandler } from 'hono';

const reads = new Set(['GET', 'HEAD', 'OPTIONS']);

/** Turns a change away before its body is read. `whyLocked` answers nothing for an unknown project, whose routes tell. */
export function writeGuard(whyLocked: (projectId: string) => Promise<string | undefined>): MiddlewareHandler {
  return async ({ req, json }, next) => {
    if (reads.has(req.method)) return next();
    const why = await whyLocked(req.param('id') ?? '');
    if (why !== undefined) return json({ error: why }, 423);
    const isTooLarge = req.header(WRITE_TOKEN_HEADER) && Number(req.header('content-length')) > MEDIA_IMPORT_BYTES;
    return isTooLarge ? json({ error: 'payload too large' }, 413) : next();
  };
}
