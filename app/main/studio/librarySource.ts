import type { Hono } from 'hono';
import { createRequire } from 'node:module';
import { dirname } from 'node:path';
import type { ServedFiles } from '../server/servedFiles.ts';
import type { ServerEnv } from '../server/slots.ts';

/** The timeline library of the films, from the app's own copy: films play without a network. */
export const libraryBase = '/api/library/gsap';

export const libraryFolder = dirname(createRequire(import.meta.url).resolve('gsap/dist/gsap.min.js'));

const libraryPath = /^\/api\/library\/gsap\/([\w-]+(?:\/[\w-]+)*(?:\.min)?\.js)$/;

/** Sealed frames carry no proof, and everybody may have these files. */
export const isLibraryRequest = (request: Request) =>
  ['GET', 'HEAD'].includes(request.method) && libraryPath.test(new URL(request.url).pathname);

export function installLibrary(routes: Hono<ServerEnv>, files: Pick<ServedFiles, 'serveFileWithRange'>): void {
  routes.get('/api/library/gsap/*', async (context) => {
    const [, file] = libraryPath.exec(new URL(context.req.url).pathname) ?? [];
    const answer = file && (await files.serveFileWithRange(context.req.raw, `${libraryFolder}/${file}`, headers));
    return answer || new Response('not found', { status: 404 });
  });
}

const headers = { 'access-control-allow-origin': '*', 'cache-control': 'public, max-age=86400' };
