/*
 * Serves what the studio shows of media files: small pictures of JPEGs, probed metadata, and sound
 * levels for drawing. `find` turns a request's path into project and file facts for the thumbnail
 * and level routes. Thumbnails are tied to the file's state on disk; levels are looked up in the
 * project's cache first and decoded only on a miss. The thumbnail store and the running decodes
 * are shared by all requests to one installation.
 */
import { readInside } from '@vantora/system/files/insideProject.ts';
import type { Context, Hono } from 'hono';
import { createHash } from 'node:crypto';
import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import { readFacts } from '../files/projectFiles.ts';
import { createImageThumbnails, largestPicture } from '../media/imageThumbnails.ts';
import { keepLevels, levelEntry, readLevels } from '../media/levelCache.ts';
import { probeMedia } from '../media/mediaProbe.ts';
import { createSharedWork } from '../media/sharedWork.ts';
import { askSoundThread } from '../media/soundThread.ts';
import type { StudioParts } from './parts.ts';
import { checkPath, projectOf, Refused, restOfPath } from './projectRequest.ts';

export function installMediaRoutes(routes: Hono, parts: StudioParts): void {
  const thumbnails = createImageThumbnails();
  const decodes = createSharedWork<unknown>();

  async function find(context: Context, route: string) {
    const project = await projectOf(context, parts);
    // A refused path is treated like a missing file, while a refusal of the project itself still
    // passes through to the caller.
    const path = await checkPath(project, restOfPath(context, route)).catch(() => undefined);
    const facts = path === undefined ? undefined : await readFacts(project.dir, path);
    return facts && { project, facts };
  }

  routes.get('/projects/:id/image-thumbnail/*', async (context) => {
    // Here a refused project is a plain 404 too, without the usual error body.
    const found = await find(context, 'image-thumbnail').catch(() => undefined);
    if (!found) return new Response(null, { status: 404 });
    const { project, facts } = found;
    if (!/\.jpe?g$/i.test(facts.path)) return new Response(null, { status: 415 });
    const file = join(project.dir, facts.path);
    const { dev, ino, size, mtimeMs, ctimeMs } = await lstat(file);
    // Identity, size and times of the file go into the key, so a replaced or rewritten file gets a
    // new tag and a new thumbnail. The same key serves as etag and as cache key.
    const key = createHash('sha256')
      .update(JSON.stringify([file, dev, ino, size, mtimeMs, ctimeMs]))
      .digest('hex');
    const headers = { etag: `"${key}"`, 'cache-control': 'private, no-cache', 'x-content-type-options': 'nosniff' };
    // Tested before the file is read, so that an oversized picture costs no more than a look at
    // its size.
    if (size > largestPicture) return new Response(null, { status: 413, headers });
    if (context.req.header('if-none-match') === headers.etag) return new Response(null, { status: 304, headers });
    try {
      const read = () => readInside(project.dir, facts.path);
      const picture = await thumbnails.get(key, read, context.req.raw.signal);
      // No picture, without a failure, means that the queue is full: the client is told to come
      // back in two seconds. Failures of reading or shrinking land in the `catch` as 422.
      if (!picture)
        return new Response('thumbnail queue full', { status: 429, headers: { ...headers, 'retry-after': '2' } });
      return new Response(new Uint8Array(picture), { headers: { ...headers, 'content-type': 'image/jpeg' } });
    } catch {
      return new Response('image unavailable', { status: 422, headers });
    }
  });

  routes.get('/projects/:id/media/metadata', async (context) => {
    const project = await projectOf(context, parts);
    const named = context.req.query('path');
    if (!named) throw new Refused(400, 'path required');
    const path = await checkPath(project, named, { mustExist: true });
    return context.json({ path, metadata: await probeMedia(join(project.dir, path), context.req.raw.signal) });
  });

  for (const kind of ['waveform', 'peaks'] as const)
    routes.get(`/projects/:id/${kind}/*`, async (context) => {
      const found = await find(context, kind);
      if (!found) throw new Refused(404, 'file not found');
      const { project, facts } = found;
      // The entry is made from kind and facts, so the two kinds of levels can be kept apart for
      // one file.
      const entry = levelEntry(kind, facts);
      const kept = await readLevels(project.dir, entry);
      if (kept) return context.json(kept);
      const decode = async (signal: AbortSignal) => {
        const levels = await askSoundThread<object>({ kind, file: join(project.dir, facts.path) }, { signal });
        // Levels that cannot be kept are still good to send: the failure goes to `onError` and the
        // answer goes out.
        await keepLevels(project.dir, entry, levels).catch(parts.onError);
        return levels;
      };
      try {
        // The project's folder is part of the key, since entries of two projects may have the same
        // name. Those who ask while a decode is running join it.
        return context.json(await decodes.join(join(project.dir, entry), context.req.raw.signal, decode));
      } catch {
        throw new Refused(500, 'failed to decode audio');
      }
    });
}
