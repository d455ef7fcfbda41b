/*
 * Serves exports over HTTP, from starting one to following it and fetching its film. Routes under
 * a project look it up by id first and answer 404 if there is none, while routes under a job ask
 * the service's line by job id. Starting checks for a video, then the export folder, then the
 * order, and only then puts a job in the line. Refusals become answers with a message, and
 * unexpected failures in starting or relinking are thrown on.
 */
import type { ProjectAnswer } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { resolveExportFile } from '@vantora/exports/exportMeta.ts';
import { noVideoYet, STARTER_EXPORT_REFUSED } from '@vantora/exports/noVideoYet.ts';
import { goneCandidates, setRelink } from '@vantora/exports/relinks.ts';
import { isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { NotAnswering } from '@vantora/system/files/notAnswering.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { Hono, type Context } from 'hono';
import { streamSSE } from 'hono/streaming';
import { dirname } from 'node:path';
import { z } from 'zod';
import type { Host } from '../host.ts';
import { readOrder, refuseUnofferedCloud, type ExportedProject } from '@vantora/exports/renderOrders.ts';
import { isPersons } from '../server/asker.ts';
import type { ServerEnv } from '../server/slots.ts';
import type { RenderService } from './renderService.ts';

export interface RenderRouteParts {
  service: RenderService;
  findProject: (id: string) => Promise<ExportedProject | undefined>;
  serveFile: Host['files']['serveFileWithRange'];
}

const starterRefusal = {
  error: STARTER_EXPORT_REFUSED,
  reason: 'starter',
};
/**
 * A body of the wrong shape counts as an empty one, and the route then fills in empty strings, so
 * it is `setRelink` that judges them.
 */
const relink = z
  .object({ from: z.string().optional(), to: z.string().optional(), remove: z.boolean().optional() })
  .catch({});
const notFound = { error: 'Project not found.' };

/** Starting and following exports over HTTP, written without the "/api" before them. */
export function createRenderRoutes({ service, findProject, serveFile }: RenderRouteParts): Hono<ServerEnv> {
  const { folder, reads, renders } = service;
  const routes = new Hono<ServerEnv>();
  const projectOf = (context: Context) => findProject(context.req.param('id') ?? '');

  routes.get('/projects/:id/video-yet', async (context) => {
    const project = await projectOf(context);
    return project
      ? context.json({ noVideoYet: await noVideoYet(project.dir) } satisfies ProjectAnswer<'video-yet'>)
      : context.json(notFound, 404);
  });

  routes.post('/projects/:id/render', async (context) => {
    const project = await projectOf(context);
    if (!project) return context.json(notFound, 404);
    if (await noVideoYet(project.dir)) return context.json(starterRefusal, 409);
    try {
      // The folder is made ready before the order is read, so a folder that fails is answered with
      // 409 and a reason, apart from the 400 of a refused order.
      await folder.ready(project.dir);
    } catch (failure) {
      const reason = failure instanceof NotAnswering ? 'folder-silent' : 'folder-gone';
      return context.json({ error: (failure as Error).message, reason }, 409);
    }
    try {
      // A body that is not JSON reaches `readOrder` as undefined instead of failing here.
      const order = await readOrder(project, await context.req.json().catch(() => undefined));
      if (order.cloud) await refuseUnofferedCloud(service, isPersons(context.env.asker));
      return context.json({ jobId: renders.start(order) } satisfies ProjectAnswer<'render'>);
    } catch (failure) {
      if (!(failure instanceof Refusal)) throw failure;
      return context.json({ error: failure.message }, 400);
    }
  });

  routes.get('/projects/:id/renders/file/:name', async (context) => {
    const project = await projectOf(context);
    const found = project && (await resolveExportFile(project.dir, context.req.param('name'), reads));
    // No project, a missing film and a drive that does not answer all end in the same 404, because
    // just an answer with `real` is served.
    const answer =
      typeof found === 'object' &&
      'real' in found &&
      (await serveFile(context.req.raw, found.real, { 'cache-control': 'private, no-cache' }));
    return answer || context.json({ error: 'not found' }, 404);
  });

  routes.get('/projects/:id/gone-candidates', async (context) => {
    const project = await projectOf(context);
    const path = context.req.query('path') ?? '';
    // The path must name media and resolve inside the project; a failure of that check counts as
    // outside.
    const isInside = project && isMedia(path) && (await insideProject(project.dir, path).catch(() => undefined));
    return isInside ? context.json(await goneCandidates(project.dir, path)) : context.json({ error: 'no' }, 404);
  });

  routes.post('/projects/:id/relink', async (context) => {
    const project = await projectOf(context);
    if (!project) return context.json({ error: 'no' }, 404);
    const { from = '', remove, to = '' } = relink.parse(await context.req.json().catch(() => undefined));
    try {
      await setRelink(project.dir, from, remove ? null : to);
      return context.json({ ok: true });
    } catch (failure) {
      if (!(failure instanceof Refusal)) throw failure;
      return context.json({ error: failure.message }, 400);
    }
  });

  routes.get('/render/:jobId/progress', (context) => {
    const id = context.req.param('jobId');
    // Asked before the stream opens, while a 404 can still be sent as the status.
    if (!renders.stateOf(id)) return context.json({ error: 'No such export.' }, 404);
    return streamSSE(context, async (stream) => {
      let wake = () => {};
      // The arrow looks `wake` up when it is called, so it settles the promise of the current
      // round, not that of the first.
      const stop = renders.watch(id, () => wake());
      // Without this, a reader who leaves while the loop waits would keep it and its watch until
      // the next change.
      stream.onAbort(() => wake());
      try {
        for (let open = true; open && !stream.aborted;) {
          // The promise is made before the state is read. A change that comes while the event is
          // being written settles it already, so the wait below passes at once and the next round
          // sends the new state.
          const changed = new Promise<void>((settle) => (wake = settle));
          const { audioLoweredDb, error, progress, stage, status } = renders.stateOf(id)!;
          await stream.writeSSE({ data: JSON.stringify({ status, progress, stage, error, audioLoweredDb }) });
          // The state that ends the export has been sent by now, so the reader gets the final
          // status before the stream closes.
          open = status === 'rendering';
          if (open) await changed;
        }
      } finally {
        stop();
      }
    });
  });

  routes.post('/render/:jobId/move', async (context) => {
    const { toIndex } = ((await context.req.json().catch(() => null)) ?? {}) as { toIndex?: unknown };
    // 0 and 2 pass; -1, 1.5 and the text "2" are answered with 400. A valid place for a job that
    // cannot be moved gives 409.
    if (!Number.isSafeInteger(toIndex) || (toIndex as number) < 0)
      return context.json({ error: 'toIndex must be a non-negative integer.' }, 400);
    return renders.move(context.req.param('jobId'), toIndex as number)
      ? context.json({ moved: true })
      : context.json({ error: 'Export is not waiting.' }, 409);
  });

  routes.get('/render/:jobId/refusal', async (context) =>
    context.json(await renders.refusalOf(context.req.param('jobId'))),
  );

  /** What a finished export left: for agents, that were given the id. */
  routes.get('/render/:jobId/output', (context) => {
    // An id with no recorded end and an end without a path are both answered with 404.
    const { path, copies, copiesError } = renders.endOf(context.req.param('jobId')) ?? {};
    return path
      ? context.json({ outputPath: path, folder: dirname(path), copies, copiesError })
      : context.json({ error: 'not found' }, 404);
  });
  return routes;
}
