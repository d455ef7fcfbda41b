/*
 * Holds back requests that need video tools with a 503 until the tools are ready, and lets the
 * rest through. The middleware and the signature marking both go through `pending`, so either can
 * start the wait, and they share one.
 */
import { PREVIEW_PROXY_PARAM } from '@vantora/core/marks.ts';
import type { SignatureOf } from '@vantora/studio-server/files/signature.ts';
import type { MiddlewareHandler } from 'hono';
import type { VideoTools } from '../joints.ts';

const gated =
  /^\/api\/projects\/[^/]+\/(?:(?:waveform|peaks|thumbnail)\/|(?:upload|file-mutations\/freeze-frame|loudness\/normalize|media\/metadata)$)/;
const gatedWithCopy = /^\/(?:api\/projects\/[^/]+\/preview|library)\//;

/** What needs FFmpeg is told to come back while it is on its way. */
export function createVideoToolsGate(toolsNow: () => VideoTools | undefined, onLanded: () => void) {
  let waiting: Promise<unknown> | undefined;

  // Gives the tools only while they are not ready. Undefined means go on, both when they are ready
  // and when `toolsNow` has none.
  function pending(): VideoTools | undefined {
    const tools = toolsNow();
    if (!tools || tools.areReady()) return undefined;
    const over = () => {
      waiting = undefined;
      if (tools.areReady()) onLanded();
    };
    // Both outcomes clear `waiting`, so after a failed attempt the next request calls `need`
    // again.
    waiting ??= tools.need().then(over, over);
    return tools;
  }

  const middleware: MiddlewareHandler = async ({ req, json }, next) => {
    // `/api/projects/a/preview/x` is held only when it carries the proxy parameter,
    // `/api/projects/a/thumbnail/x` either way.
    const needs =
      gated.test(req.path) || (gatedWithCopy.test(req.path) && req.query(PREVIEW_PROXY_PARAM) !== undefined);
    const tools = needs ? pending() : undefined;
    return tools ? json({ error: tools.whyNot() }, 503, { 'retry-after': '5', 'cache-control': 'no-store' }) : next();
  };

  return {
    middleware,
    /** A page that was built without knowing its media is not the page for afterwards. */
    marking:
      (signatureOf: SignatureOf): SignatureOf =>
      async (project) =>
        (await signatureOf(project)) + (pending() ? ':video-tools-pending' : ''),
  };
}
