/*
 * Connects lessons to the rest of the app: their handlers, the lesson of a project for other
 * concerns, their end during the quit and a route for their clips, all over one lesson service.
 */
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { isPersons } from '../server/asker.ts';
import { buildLessonHandlers } from './lessonHandlers.ts';
import { lessonsOf } from './lessonService.ts';

/** Small films of the person's own, by which they learn to ask for large ones. */
export function installLessons(host: Host): void {
  const { files, handlers, joints, quit, server } = host;
  const lessons = lessonsOf(host);
  handlers.add(buildLessonHandlers(host, lessons));
  joints.provide('lessonOf', lessons.lessonOf);
  joints.hear('projectMove', async (from) => async (at) => {
    // A folder that goes away has no new place, and the recorded progress stays as it is.
    if (at !== undefined && at !== from) await lessons.progress.moved(from, at);
  });
  quit.step('work', 'lessons', lessons.end);

  /** The clips that lessons show. */
  const media = join(lessons.content, 'media');
  server.slot('lessons', (routes) => {
    routes.get('/lessons/media/:name', async ({ env, req }) => {
      // Any other asker gets the same 404 as a name for which nothing is served.
      const answer = isPersons(env.asker) && (await files.serveProjectFile(req.raw, media, req.param('name')));
      return answer || new Response('not found', { status: 404 });
    });
  });
}
