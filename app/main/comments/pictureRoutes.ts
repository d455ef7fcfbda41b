import type { ProjectAnswer } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import type { Hono } from 'hono';
import { randomUUID } from 'node:crypto';
import type { ProjectService } from '../projects/projectService.ts';
import type { ServerEnv } from '../server/slots.ts';
import type { ServedFiles } from '../server/servedFiles.ts';

/** Beside the film: what a person has drawn on it is no part of it, nor of its history. */
const folder = '.vantora/comments/pictures';
/** A name is never given twice. */
const kept = { 'cache-control': 'private, max-age=31536000, immutable' };
const mostBytes = 20 * 1024 * 1024;

/** Pictures of the film with what the person has drawn on them, kept with their comments. */
export function installPictureRoutes(
  routes: Hono<ServerEnv>,
  { projects, files }: { projects: Pick<ProjectService, 'open'>; files: Pick<ServedFiles, 'serveProjectFile'> },
): void {
  routes.post('/api/projects/:id/comment-pictures', async (context) => {
    const project = await projects.open.byId(context.req.param('id'));
    if (!project) return context.json({ error: 'not found' }, 404);
    if (Number(context.req.header('content-length') ?? Infinity) > mostBytes)
      return context.json({ error: 'too large' }, 413);
    const bytes = new Uint8Array(await context.req.arrayBuffer());
    const isJpeg = bytes[0] === 0xff && bytes[1] === 0xd8;
    if (!isJpeg) return context.json({ error: 'not a picture' }, 415);
    const path = `${folder}/${randomUUID()}.jpg`;
    await writeInside(project.dir, path, bytes);
    return context.json({ path } satisfies ProjectAnswer<'comment-pictures'>, 201);
  });

  routes.get('/api/projects/:id/comment-pictures/:name{[\\w-]+\\.jpg}', async (context) => {
    const project = await projects.open.byId(context.req.param('id'));
    const path = `${folder}/${context.req.param('name')}`;
    const answer = project && (await files.serveProjectFile(context.req.raw, project.dir, path, kept));
    return answer ?? context.json({ error: 'not found' }, 404);
  });

  // The film before and after a run's change, for its card.
  routes.get(
    '/api/projects/:id/request-pictures/:number{\\d+}/:change{change-\\d+}/:name{[\\w-]+\\.jpg}',
    async (context) => {
      const { change, id, name, number } = context.req.param();
      const project = await projects.open.byId(id);
      const path = `.vantora/requests/${number}/${change}/${name}`;
      const answer =
        project &&
        (await files.serveProjectFile(context.req.raw, project.dir, path, { 'cache-control': 'private, max-age=600' }));
      return answer ?? context.json({ error: 'not found' }, 404);
    },
  );
}
