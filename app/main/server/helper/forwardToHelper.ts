import { noteError } from '@vantora/system/reports/noteError.ts';
import type { MiddlewareHandler } from 'hono';
import { isRead, type StudioHelper } from './studioHelper.ts';

/**
 * What takes long and changes no file of a film. Writes stay where the history is, and so do projects of the past, which
 * only the main process knows.
 */
const forHelper =
  /^(?:(?:GET|HEAD) (?:preview(?:\/|$)|(?:waveform|peaks|image-thumbnail)\/|media\/metadata$)|POST loudness\/normalize$)/;

const refuse = (status: number, error: string, headers = {}) =>
  Response.json({ error }, { status, headers: { 'cache-control': 'no-store', ...headers } });
const busy = () => refuse(503, 'The studio is busy. Try again in a moment.', { 'retry-after': '2' });
const aborted = () => new Response(null, { status: 499 });

/**
 * Whenever there is no helper, or it is not ready, the request goes on to the same routes in this process. So does a read
 * that it leaves unanswered.
 */
export function forwardToHelper(
  helperNow: () => Pick<StudioHelper, 'state' | 'tell' | 'forward'> | undefined,
  snapshot: () => object,
): MiddlewareHandler {
  return async ({ req: { raw: request, path, method } }, next) => {
    const helper = helperNow();
    const [, id = '', route] = /^\/api\/projects\/([^/]+)\/(.*)/.exec(path) ?? [];
    if (!helper || id.startsWith('past-') || !forHelper.test(`${method} ${route}`)) return next();
    // A frame or a picture that is told to come again never does, and stays empty.
    const withoutHelper = () => (isRead(request) ? next() : busy());
    if (helper.state() === 'stalled') return withoutHelper();
    if (helper.state() !== 'ready') return next();
    try {
      await helper.tell(snapshot(), request.signal);
    } catch {
      return request.signal.aborted ? aborted() : withoutHelper();
    }
    try {
      return await helper.forward(request);
    } catch (failure) {
      if (request.signal.aborted) return aborted();
      noteError(failure, 'studio:helper-forward');
      // It may have been carried out: nobody is told to send it again.
      return isRead(request) ? next() : refuse(502, 'The outcome is unknown. Read the project again.');
    }
  };
}
