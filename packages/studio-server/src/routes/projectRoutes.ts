import type { ProjectAnswer } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { readPage } from '../reading/readPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import { basename } from 'node:path';
import { listReadablePaths } from '../files/projectFiles.ts';
import type { SignatureOf } from '../files/signature.ts';
import { pageHostOf, type FrameTokens } from '../preview/frameTokens.ts';
import { answerOnce } from './answerOnce.ts';
import { limitBody } from './limitBody.ts';
import type { StudioParts } from './parts.ts';
import { projectOf, Refused } from './projectRequest.ts';

const largestBody = 64 * 1024 * 1024;

export interface ProjectRouteParts extends StudioParts {
  signatureOf: SignatureOf;
  tokens: Pick<FrameTokens, 'tokenOf'>;
  /** As the person knows a project; its folder's name without it. */
  nameOf?: (project: Folder) => Promise<string | undefined>;
  /** Where a project's other pages are shown, such as its storyboard. */
  pageOrigin?: (host: string) => string;
  /** Which project a chat's session works in. */
  resolveSession?: (id: string) => Promise<object | undefined>;
}

/** For `onError` of routes that refuse by throwing. */
export function answerRefusal(failure: Error): Response {
  if (failure instanceof Refused) return Response.json(failure.body, { status: failure.status });
  // A sentence for the person, about a request that cannot be carried out as it is.
  if (failure instanceof Refusal) return Response.json({ error: failure.message }, { status: 409 });
  if (failure instanceof HTTPException) return failure.getResponse();
  throw failure;
}

/** The routes of projects, written without the "/api" under which the host serves them. */
export function createProjectRoutes(parts: ProjectRouteParts): Hono {
  const routes = new Hono();
  routes.onError(answerRefusal);
  // Uploads are streamed and have a limit of their own.
  const limited = limitBody(largestBody);
  routes.use('/projects/:id/*', (context, next) =>
    /\/projects\/[^/]+\/upload$/.test(context.req.path) ? next() : limited(context, next),
  );
  routes.use('/projects/:id/*', answerOnce());

  routes.get('/projects', async (context) => context.json({ projects: await parts.listProjects() }));
  routes.get('/resolve-session/:sessionId', async (context) => {
    if (!parts.resolveSession) throw new Refused(404, 'not available');
    const session = await parts.resolveSession(context.req.param('sessionId'));
    if (!session) throw new Refused(404, 'Session not found');
    return context.json(session);
  });

  routes.get('/projects/:id', async (context) => {
    const { id, dir } = await projectOf(context, parts);
    const files = await listReadablePaths(dir);
    const pages = files.filter((path) => /\.html?$/i.test(path));
    const texts = await Promise.all(pages.map((path) => readInside(dir, path).catch(() => Buffer.alloc(0))));
    const facts = await Promise.all(texts.map((text) => readPage('facts', text.toString('utf8')).catch(() => null)));
    const compositions = pages.filter((_, at) => facts[at] !== null);
    const title = (await parts.nameOf?.(dir)) ?? basename(dir);
    return context.json({ id, dir, title, files, compositions } satisfies ProjectAnswer<''>);
  });

  routes.get('/projects/:id/signature', async (context) => {
    const { dir } = await projectOf(context, parts);
    return context.json({ signature: await parts.signatureOf(dir) });
  });

  /** The token in the address under which a sealed frame loads this project's preview. */
  routes.get('/projects/:id/frame-token', async (context) => {
    const { id } = await projectOf(context, parts);
    const token = parts.tokens.tokenOf(id);
    const pageOrigin = parts.pageOrigin?.(pageHostOf(token));
    return context.json({ token, ...(pageOrigin && { pageOrigin }) } satisfies ProjectAnswer<'frame-token'>);
  });
  return routes;
}
