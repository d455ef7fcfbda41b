/*
 * Serves the posters and hover pictures of projects over the app's server and asks for new ones
 * when they may be out of date. Both routes share one function that finds the file and answers 404
 * without it. A job's end, a missing poster and the sweep after the window opens all lead to
 * posters.refresh with the project's folder.
 */
import { POSTER_FILE, hoverFileName } from '@vantora/projects/pictures/posterRecord.ts';
import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { dropRefusalPosters } from '@vantora/projects/pictures/refusalPosters.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { projectsOf } from './projectService.ts';

/**
 * 31536000 seconds are 365 days: for that long a browser may show its copy without asking again,
 * so a new picture is sure to be seen only under a new address.
 */
const headers = { 'cache-control': 'private, max-age=31536000, immutable' };

export function installPosters(host: Host): void {
  const { cleanup, files, joints, server } = host;
  const projects = projectsOf(host);
  const { posters, stills } = projects;
  joints.hear('projectMove', posters.leave);
  cleanup.add(posters.stop);
  async function retakeRefusals() {
    for (const id of await dropRefusalPosters(stills.root, host.log)) {
      const project = await projects.open.byId(id);
      if (project) posters.refresh(project.dir);
    }
  }
  host.mainWindow.opened.then(retakeRefusals).catch((failure: unknown) => noteError(failure, 'refusalPosters'));
  joints.hear('job', (job) => {
    // News of a job that still runs passes by; the poster is taken again once the job has ended.
    if (!isLive(job)) posters.refresh(job.projectPath);
  });

  server.slot('posters', (routes) => {
    const serve = async (request: Request, id: string, name: string) => {
      // Only an id of letters, digits and underscores is joined to a path in the stills folder.
      // One with a dot, slash or dash goes to foundPosters instead.
      const file = /^\w+$/.test(id) ? join(stills.folderOf(id), name) : await projects.foundPosters.fileOf(id, name);
      const picture = file && (await files.serveFileWithRange(request, file, headers));
      return picture || new Response('not found', { status: 404 });
    };
    routes.get('/posters/:id', async (context) => {
      const id = context.req.param('id');
      const answer = await serve(context.req.raw, id, POSTER_FILE);
      // The project is looked up only after a 404, so a poster that exists costs no search.
      const project = answer.status === 404 ? await projects.open.byId(id) : undefined;
      if (project) posters.refresh(project.dir); // it is there the next time
      // Whoever only sees to it that there is one has made no mistake.
      return project && context.req.query('make') !== undefined ? context.body(null, 202) : answer;
    });
    routes.get('/posters/:id/hover/:number', (context) =>
      serve(context.req.raw, context.req.param('id'), hoverFileName(Number(context.req.param('number')))),
    );
  });
}
