/*
 * Answers thumbnail requests with a picture of an HTML film or of a video file, and keeps made
 * pictures in memory. A request becomes a key from project, path, version and query; the key
 * serves as etag and as the name in the map, so a changed film gets a new key and old entries are
 * simply never asked for again. Pictures come from the film's pages or from the video reader, and
 * the version is read again before a new one is kept.
 */
import type { ProjectMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { readVideoPicture } from '@vantora/studio-server/media/videoPicture.ts';
import type { PreviewPages } from '@vantora/studio-server/preview/previewPages.ts';
import type { StudioParts } from '@vantora/studio-server/routes/parts.ts';
import { checkPath, projectOf, restOfPath } from '@vantora/studio-server/routes/projectRequest.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import type { Hono } from 'hono';
import { join } from 'node:path';
import { z } from 'zod';
import { FilmNotReady } from './captures/filmPages.ts';
import { VideoNotReady } from './captures/videoReadiness.ts';
import type { FilmPictures } from './filmPictures.ts';

const usual = { width: 640, height: 640 };
/** Seconds. */
const endMargin = 0.01;
const keptBytes = 64 * 1024 * 1024;

/**
 * Values that do not fit fall back and the request goes on: t=abc becomes 0, and w=8, below 16,
 * counts as not given and later becomes 640.
 */
const asked = z.object({
  t: z.coerce.number().min(0).catch(0),
  w: z.coerce.number().int().min(16).max(3840).optional().catch(undefined),
  h: z.coerce.number().int().min(16).max(3840).optional().catch(undefined),
  format: z.enum(['png', 'jpeg']).catch('jpeg'),
  output: z.string().optional(),
  selector: z.string().optional(),
  selectorIndex: z.coerce.number().catch(0),
});

export interface ThumbnailParts extends StudioParts {
  pages: Pick<PreviewPages, 'tagOf'>;
  pictures: Pick<FilmPictures, 'pictureOf'>;
  media: Pick<ProjectMediaFacts, 'factsOf'>;
}

/**
 * Sorts failures for the route: later becomes a 503 with a retry after two seconds, null becomes a
 * 404, and anything else is thrown on.
 */
function unlessNotReady(failure: unknown): 'later' | null {
  // The copy of a video that a browser can play is still being made.
  if (failure instanceof VideoNotReady) return 'later';
  if (failure instanceof FilmNotReady) return null;
  throw failure;
}

/** Pictures of a film, a scene, an element of them, or of a video, at any moment. */
export function installThumbnailRoute(routes: Hono, parts: ThumbnailParts): void {
  // A Map keeps the order of insertion, so its first entry is the one unused for longest.
  const made = new Map<string, Uint8Array<ArrayBuffer>>();

  function keep(key: string, picture: Uint8Array): Uint8Array<ArrayBuffer> {
    const own = new Uint8Array(picture);
    // Deleting before setting moves the key to the end. Pictures found in the map pass through
    // here too, so use keeps them from being dropped early.
    made.delete(key);
    made.set(key, own);
    let bytes = [...made.values()].reduce((sum, { length }) => sum + length, 0);
    // Drops from the oldest until the sum fits: at 70 MiB with an oldest picture of 8 MiB, that
    // one goes and 62 MiB stay. A single picture above the limit is dropped as well, but still
    // returned.
    for (const [oldest, { length }] of made) {
      if (bytes <= keptBytes) break;
      made.delete(oldest);
      bytes -= length;
    }
    return own;
  }

  routes.get('/projects/:id/thumbnail/*', async (context) => {
    const project = await projectOf(context, parts);
    const path = await checkPath(project, restOfPath(context, 'thumbnail'), { mustExist: true });
    const query = asked.parse(context.req.query());
    // Read before the picture is made, so that a change during the making shows up as a different
    // version at the end.
    const version = await parts.pages.tagOf(project, { path, capture: true });
    const key = contentHash(JSON.stringify([project.id, path, version, query]));
    const headers = { etag: `"${key}"`, 'cache-control': 'private, no-cache', 'x-content-type-options': 'nosniff' };
    // A browser that has this state gets its answer here, before any picture is made.
    if (context.req.header('if-none-match') === headers.etag) return new Response(null, { status: 304, headers });
    const { signal } = context.req.raw;

    async function make(): Promise<Uint8Array | null> {
      const { t: at, w = usual.width, h = usual.height, format: type, output, selector, selectorIndex: index } = query;
      if (!/\.html?$/i.test(path)) {
        const { video, seconds } = (await parts.media.factsOf(project.dir, path)) ?? {};
        // A photo, and a video past its end, go on showing their last picture.
        const last = video?.frameRate ? (video.seconds ?? seconds ?? at) - endMargin : 0;
        const how = { type, within: { width: w, height: h }, signal };
        // A ten second video asked for 12 is read at 9.99, and one without a frame rate at 0. A
        // file that holds no video gives null and so a 404.
        return video ? readVideoPicture(join(project.dir, path), video, Math.min(at, last), how) : null;
      }
      // With output=source no bounds are passed on, and w and h have no effect on the picture,
      // though they still count in the key.
      const within = output === 'source' ? {} : { width: w, height: h };
      const element = selector === undefined ? {} : { element: { selector, index } };
      return parts.pictures.pictureOf({ project, path, at, within, type, signal, ...element });
    }

    const picture = made.get(key) ?? (await make().catch(unlessNotReady));
    if (picture === 'later') return new Response('not ready', { status: 503, headers: { 'retry-after': '2' } });
    if (!picture?.length) return new Response('not found', { status: 404 });
    const type = { 'content-type': `image/${query.format}` };
    // Of a film that changed meanwhile it may show either state: it must not come back with an undo.
    if (!made.has(key) && (await parts.pages.tagOf(project, { path, capture: true })) !== version)
      return new Response(new Uint8Array(picture), { headers: { ...type, 'cache-control': 'no-store' } });
    // Reached by pictures from the map, whose key already names the current version, and by new
    // ones whose version held.
    return new Response(keep(key, picture), { headers: { ...headers, ...type } });
  });
}
