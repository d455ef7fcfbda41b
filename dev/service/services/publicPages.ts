/*
 * Publishes project archives at links that can be opened without an account. A publisher announces
 * a digest, puts the bytes at the address it gets back, then trades the upload key for a project
 * whose page, archive details and zip are read by id. The calls must come in that order, because a
 * project cannot be made before its bytes have arrived. Uploads and projects live in two maps made
 * by `install`, so they last no longer than the process. Unsharing keeps the entry and clears
 * `isLive`, which the public routes check.
 */
import { createHash, randomUUID } from 'node:crypto';
import { html } from 'hono/html';
import { z } from 'zod';
import { secret } from '../accounts.ts';
import type { House } from '../house.ts';
import { refuse } from '../reviews/reviewStore.ts';
import { messagePage } from '../signInPages.ts';

interface PublicProject {
  id: string;
  ownerId: string;
  title: string;
  isLive: boolean;
  archive: { sha256: string; content: Uint8Array<ArrayBuffer> };
}

/**
 * The digest must be lower-case hex because it is later compared as text with what `digest('hex')`
 * returns.
 */
const wantedUpload = z.object({ bytes: z.number().int().positive(), sha256: z.string().regex(/^[\da-f]{64}$/) });
const wantedPage = z.object({ title: z.string(), upload_key: z.string(), project_id: z.string().optional() });

/** Projects that anyone gets who has the link. */
export function install({ account, app }: House): void {
  const awaited = new Map<string, { sha256: string; content?: Uint8Array<ArrayBuffer> }>();
  const projects = new Map<string, PublicProject>();
  // Unknown ids and other people's projects get the same 404, so the answer does not tell whether
  // an id exists.
  const own = (id: string, ownerId: string) => {
    const project = projects.get(id);
    if (project?.ownerId !== ownerId) throw refuse(404, 'not_found');
    return project;
  };

  app.post('/v1/vantora/project-uploads', async (context) => {
    account(context);
    const { sha256 } = wantedUpload.parse(await context.req.json());
    const key = secret();
    awaited.set(key, { sha256 });
    const upload_url = new URL(`/public-storage/${key}`, context.req.url).href;
    return context.json({ data: { upload_url, upload_key: key, upload_headers: {} } });
  });
  app.put('/public-storage/:key', async (context) => {
    const wanted = awaited.get(context.req.param('key'));
    const content = new Uint8Array(await context.req.arrayBuffer());
    // An unknown key leaves `wanted` undefined, which cannot equal a digest, so it gets the same
    // 400 as wrong bytes.
    if (wanted?.sha256 !== createHash('sha256').update(content).digest('hex')) return context.text('refused', 400);
    wanted.content = content;
    return context.body(null, 200);
  });
  app.post('/v1/vantora/projects', async (context) => {
    const ownerId = account(context).id;
    const { project_id, title, upload_key } = wantedPage.parse(await context.req.json());
    const { content, sha256 } = awaited.get(upload_key) ?? {};
    // The key stays in `awaited` afterwards, so one upload can serve several projects.
    if (!content || !sha256) throw refuse(409, 'upload_missing');
    // Owners who send their own project id replace that project and keep its link, and an unshared
    // one goes live again. An unknown or foreign id is no error: it yields a new project with its
    // own id.
    const id = project_id && projects.get(project_id)?.ownerId === ownerId ? project_id : randomUUID();
    projects.set(id, { id, ownerId, title, isLive: true, archive: { content, sha256 } });
    return context.json({ data: { project_id: id, url: new URL(`/p/${id}`, context.req.url).href } });
  });
  app.post('/v1/vantora/projects/:id/unshare', (context) => {
    own(context.req.param('id'), account(context).id).isLive = false;
    return context.json({ data: null });
  });
  app.get('/v1/vantora/projects/:id/public', (context) => {
    if (!projects.get(context.req.param('id'))?.isLive) throw refuse(404, 'not_found');
    return context.json({ data: null });
  });

  app.get('/p/:id', (context) => {
    const project = projects.get(context.req.param('id'));
    if (!project?.isLive) return context.html(messagePage('This project isn’t here any more'), 404);
    return context.html(
      html`${messagePage(project.title)}
        <p><a href="/p/${project.id}/project.zip">Download</a></p>`,
    );
  });
  app.get('/api/published-projects/:id/desktop-archive', (context) => {
    const project = projects.get(context.req.param('id'));
    if (!project?.isLive) return context.json({}, 404);
    const { archive, id, title: name } = project;
    const url = new URL(`/p/${id}/project.zip`, context.req.url).href;
    return context.json({ url, sha256: archive.sha256, bytes: archive.content.length, name });
  });
  app.get('/p/:id/project.zip', (context) => {
    const project = projects.get(context.req.param('id'));
    if (!project?.isLive) return context.notFound();
    return context.body(project.archive.content, 200, { 'content-type': 'application/zip' });
  });
}
