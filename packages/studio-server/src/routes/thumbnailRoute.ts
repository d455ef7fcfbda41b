/*
 * Answers a request for a picture of a page or media file from the kept thumbnails, or draws it
 * and keeps it. A hash over the project, path, version and query names each picture and doubles as
 * its etag, so an edit that changes the version leads to a new name. The version is read before
 * drawing and compared again afterwards, since the project may change in between.
 */
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readFacts } from '../files/projectFiles.ts';
import type { ProjectMediaFacts } from '../media/mediaFacts.ts';
import { readVideoPicture } from '../media/videoPicture.ts';
import type { PreviewPages } from '../preview/previewPages.ts';
import type { ServedProject, StudioParts } from './parts.ts';
import { checkPath, projectOf, restOfPath } from './projectRequest.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import type { Hono } from 'hono';
import { join } from 'node:path';
import { z } from 'zod';
import { VideoNotReady } from '../captures/videoReadiness.ts';
import { createKeptThumbnails } from '../media/keptThumbnails.ts';
import { FilmNotReady } from '../captures/filmPages.ts';
import type { FilmPictures } from '../captures/filmPictures.ts';

const usual = { width: 640, height: 640 };
/** Seconds. */
const endMargin = 0.01;

const isPage = (path: ProjectPath) => /\.html?$/i.test(path);

/**
 * A bad number or format falls back instead of failing the request: `w=5000` is over 3840, counts
 * as not given, and `draw` then uses 640.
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
 * Sorts failures of drawing: `later` becomes a 503 that asks for another try, null a 404, and
 * anything else is thrown on.
 */
function unlessNotReady(failure: unknown): 'later' | null {
  // The copy of a video that a browser can play is still being made.
  if (failure instanceof VideoNotReady) return 'later';
  if (failure instanceof FilmNotReady) return null;
  throw failure;
}

/** Pictures of a film, a scene, an element of them, or of a video, at any moment. */
export function installThumbnailRoute(routes: Hono, parts: ThumbnailParts): void {
  const kept = createKeptThumbnails(parts.onError);

  /** A video's pictures outlast every edit of the film. */
  async function versionOf(project: ServedProject, path: ProjectPath): Promise<string> {
    // A page's tag comes from the preview; other files go by size and time of change.
    if (isPage(path)) return parts.pages.tagOf(project, { path, capture: true });
    const facts = await readFacts(project.dir, path);
    return `${facts?.size}:${facts?.modifiedAtMs}`;
  }

  async function draw(project: ServedProject, path: ProjectPath, query: z.infer<typeof asked>, signal: AbortSignal) {
    const { t: at, w = usual.width, h = usual.height, format: type, output, selector, selectorIndex: index } = query;
    if (isPage(path)) {
      // `output=source` sets no bounds, so `w` and `h` have no effect on a page then.
      const within = output === 'source' ? {} : { width: w, height: h };
      const element = selector === undefined ? {} : { element: { selector, index } };
      return parts.pictures.pictureOf({ project, path, at, within, type, signal, ...element });
    }
    // For a video of 10 seconds, `t=12` gives min(12, 10 - 0.01) = 9.99. Without a frame rate the
    // moment is 0, and without any known length it is just before `t`.
    const { video, seconds } = (await parts.media.factsOf(project.dir, path)) ?? {};
    // A photo, and a video past its end, go on showing their last picture.
    const last = video?.frameRate ? (video.seconds ?? seconds ?? at) - endMargin : 0;
    const how = { type, within: { width: w, height: h }, signal };
    return video ? readVideoPicture(join(project.dir, path), video, Math.min(at, last), how) : null;
  }

  routes.get('/projects/:id/thumbnail/*', async (context) => {
    const project = await projectOf(context, parts);
    const path = await checkPath(project, restOfPath(context, 'thumbnail'), { mustExist: true });
    const query = asked.parse(context.req.query());
    const version = await versionOf(project, path);
    const name = `${contentHash(JSON.stringify([project.id, path, version, query]))}.${query.format}`;
    const type = { 'content-type': `image/${query.format}`, 'x-content-type-options': 'nosniff' };
    // `no-cache` lets a browser keep the picture but makes it ask again with the etag before each
    // use.
    const headers = { ...type, etag: `"${name}"`, 'cache-control': 'private, no-cache' };
    // Answered before the kept pictures are read or anything is drawn, as an equal etag already
    // means an equal version and query.
    if (context.req.header('if-none-match') === headers.etag) return new Response(null, { status: 304, headers });
    const known = await kept.read(project.dir, name);
    if (known) return new Response(known, { headers });

    const picture = await draw(project, path, query, context.req.raw.signal).catch(unlessNotReady);
    if (picture === 'later') return new Response('not ready', { status: 503, headers: { 'retry-after': '2' } });
    // Covers both no picture and an empty one.
    if (!picture?.length) return new Response('not found', { status: 404 });
    const isCurrent = async () => (await versionOf(project, path)) === version;
    // When the film changed meanwhile, this may show either state: it must not come back with an undo.
    if (!(await isCurrent()))
      return new Response(new Uint8Array(picture), { headers: { ...type, 'cache-control': 'no-store' } });
    // `isCurrent` goes along so that the version can be compared once more when the picture is
    // stored. The call is not awaited.
    kept.keep(project.dir, name, picture, isCurrent);
    return new Response(new Uint8Array(picture), { headers });
  });
}
