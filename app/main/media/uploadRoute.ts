/*
 * Receives the files of a request and imports them into a project. The whole ones go to the media
 * service together, while those that were cut come back as notes added to its own. The project is
 * looked up first, so an unknown one is answered before the body is received.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { receiveUpload } from '@vantora/studio-server/files/uploads.ts';
import type { Hono } from 'hono';
import type { ProjectService } from '../projects/projectService.ts';
import type { ServerEnv } from '../server/slots.ts';
import { readImportOptions } from './importHandlers.ts';
import type { MediaService } from './mediaService.ts';

/** Files without a path on this computer's disk: from a browser tab, or made by a page. They are never held in memory. */
export function installUploadRoute(
  routes: Hono<ServerEnv>,
  { projects, media }: { projects: Pick<ProjectService, 'open'>; media: MediaService },
): void {
  routes.post('/api/projects/:id/import', async (context) => {
    const project = await projects.open.byId(context.req.param('id'));
    if (!project) return context.json({ error: 'not found' }, 404);
    const { signal } = context.req.raw;
    const { files, end } = await receiveUpload(project.dir, context.req.raw);
    try {
      const options = await readImportOptions(project.dir, readJson(context.req.query('options')));
      // These files were made for this request alone, so the import may move them instead of
      // copying them once more.
      const whole = files
        .filter(({ isCut }) => !isCut)
        .map(({ file, name }) => ({ file, name, movable: true as const }));
      const answer = await media.importFor({ signal }, project.dir, whole, options);
      const notes = files.filter(({ isCut }) => isCut).map(({ name }) => `${name} is too large to come this way.`);
      return context.json({ ...answer, notes: [...answer.notes, ...notes] });
    } catch (failure) {
      // A refusal carries a sentence meant for the person and becomes the answer; any other
      // failure is left to the server.
      if (!(failure instanceof Refusal)) throw failure;
      return context.json({ error: failure.message }, 422);
    } finally {
      // Has to wait for the import, which still reads the received files.
      await end();
    }
  });
}

/**
 * Absent and malformed options both count as none given.
 */
function readJson(text: string | undefined): unknown {
  try {
    return JSON.parse(text ?? '{}');
  } catch {
    return {};
  }
}
