/*
 * Builds two tools around one renders service, each going to its own family. Starting an export
 * needs the project it runs in and answers a job id without waiting for the film; waiting needs
 * only that id. So the id is all that passes from the first call to the second, and the renders
 * service holds the state between them. A wait that ends early answers progress, and the same id
 * can be waited for again.
 */
import { noVideoYet, STARTER_EXPORT_REFUSED } from '@vantora/exports/noVideoYet.ts';
import { type ToolFamily, tool } from '../tool.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { answerWithin } from '@vantora/system/lifecycle/answerWithin.ts';
import { once } from 'node:events';
import { z } from 'zod';
import { type OfferParts, readOrder, usualOrder } from '@vantora/exports/renderOrders.ts';
import type { Renders } from '@vantora/exports/renders.ts';
import { waitSeconds } from './agentTools.ts';

/** Films as files. */
export function buildRenderTools(
  service: OfferParts & { renders: Pick<Renders, 'endOf' | 'start' | 'stateOf' | 'watch'> },
  describe: (project: Folder) => Promise<{ id: string; name: string }>,
): { inProject: ToolFamily; anywhere: ToolFamily } {
  const { renders } = service;
  return {
    inProject: {
      tools: [
        tool({
          name: 'render.start',
          teaches:
            "Export a film to the person's export folder. Without settings it gets those of the last export, which is nearly always what they want. Check the film first: an export takes minutes. Follow it with render.wait.",
          looksOnly: false,
          input: {
            settings: z
              .strictObject({
                format: z.enum(['mp4', 'webm', 'mov']),
                fps: z.number().min(1).max(120),
                quality: z.enum(['draft', 'standard', 'high']),
              })
              .optional(),
            files: z
              .number()
              .int()
              .min(1)
              .max(10)
              .default(1)
              .describe('Files of the same film, where the person asks for several'),
          },
          async use({ settings, files }, { project }) {
            if (await noVideoYet(project)) throw new Refusal(STARTER_EXPORT_REFUSED);
            const film = { ...(await describe(project)), dir: project };
            // Settings that were given go through `readOrder`; without them `usualOrder` works the
            // order out from the service.
            const order = settings
              ? await readOrder(film, { ...settings, entry: 'mcp' })
              : await usualOrder(service, film, 'mcp');
            return { jobId: renders.start({ ...order, files }), status: 'rendering' };
          },
        }),
      ],
    },
    anywhere: {
      tools: [
        tool({
          name: 'render.wait',
          teaches: 'Wait until an export is done, up to timeoutSec; then it answers the path of the saved film.',
          input: {
            jobId: z.string().min(1).describe('From render.start'),
            timeoutSec: waitSeconds,
          },
          async use({ jobId, timeoutSec }, { signal }) {
            const state = () => renders.stateOf(jobId);
            // Either one is enough to know the id: an export that has ended may be found by its
            // end alone.
            if (!state() && !renders.endOf(jobId))
              throw new Refusal(`No export ${JSON.stringify(jobId)}. Use the jobId render.start returned.`);
            // Nothing is returned here, since the wait may also stop without an end. The end is
            // read afresh below: if there is none, the answer is still `rendering`.
            await waitForEnd(renders, jobId, timeoutSec * 1000, signal);
            const end = renders.endOf(jobId);
            const { error, note, progress, stage } = state() ?? {};
            return end
              ? {
                  status: end.status,
                  ...(end.path && { path: end.path }),
                  ...(error && { error }),
                  ...(end.copies?.length && { copies: end.copies }),
                  copiesError: end.copiesError,
                  warnings: note ? [note] : [],
                }
              : { status: 'rendering', progress, stage };
          },
        }),
      ],
    },
  };
}

async function waitForEnd(renders: Pick<Renders, 'endOf' | 'watch'>, id: string, ms: number, signal: AbortSignal) {
  // An aborted signal doesn't fire `abort` again, so without this check the wait would run on to
  // its time limit.
  if (renders.endOf(id) || signal.aborted) return;
  let stopWatching = () => {};
  // The executor runs at once, so `stopWatching` is the real one before the race begins. A call of
  // the watcher settles nothing until `endOf` has an end.
  const ended = new Promise<void>((settle) => (stopWatching = renders.watch(id, () => renders.endOf(id) && settle())));
  await answerWithin(Promise.race([ended, once(signal, 'abort')]), ms);
  stopWatching();
}
