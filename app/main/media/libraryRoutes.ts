/*
 * Serves library files by their hash over HTTP, with ranges. When the query asks for a preview, a
 * video is answered from its playable copy or still instead, and what needs none gets a 404.
 */
import type { MediaLibrary } from '@vantora/media/mediaLibrary.ts';
import { PREVIEW_PROXY_PARAM, PREVIEW_PROXY_STILL_PARAM } from '@vantora/core/marks.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { whyConverted } from '@vantora/studio-server/media/mediaFacts.ts';
import { codecHeaders, playablePath, type PlayableParts } from '@vantora/studio-server/routes/playableAnswer.ts';
import type { Hono } from 'hono';
import { join } from 'node:path';
import type { ServedFiles } from '../server/servedFiles.ts';
import type { ServerEnv } from '../server/slots.ts';

/**
 * Extends what `playablePath` needs, so the parts can be passed on to it whole.
 */
export interface LibraryRouteParts extends PlayableParts {
  library: MediaLibrary;
  /** Holds the library's files. */
  folder: Folder;
  files: Pick<ServedFiles, 'serveFileWithRange'>;
}

/** Files of the library, and of its films stills, and copies that every browser plays. */
export function installLibraryRoutes(routes: Hono<ServerEnv>, parts: LibraryRouteParts): void {
  const { library, folder, files, media } = parts;

  routes.get('/library/:sha', async (context) => {
    const { raw } = context.req;
    const missing = () => context.text('not found', 404);
    const found = await library.pathOf(context.req.param('sha'));
    if (!found) return missing();
    let path: string | Response = found.cachedPath;
    // Only the presence of the parameter counts; an empty value asks for the preview too.
    if (context.req.query(PREVIEW_PROXY_PARAM) !== undefined) {
      const facts = await media.factsOf(folder, path);
      // A still can be had of any video, a copy only of one that `whyConverted` gives a reason
      // for.
      const asksStill = context.req.query(PREVIEW_PROXY_STILL_PARAM) !== undefined;
      // A picture counts as a video of one frame, and every browser shows it.
      if (!facts || kindOf(path) !== 'video' || !(asksStill || whyConverted(facts))) return missing();
      path = await playablePath(parts, raw, { folder, path, waits: false });
      // `playablePath` may give a finished answer instead of a path, and that is passed on as it
      // is.
      if (path instanceof Response) return path;
    }
    // Built after `path` may have changed, so the codec headers describe the file that is sent.
    // The browser may keep it for 3600 seconds, one hour.
    const headers = { 'cache-control': 'private, max-age=3600', ...(await codecHeaders(media, raw, folder, path)) };
    // The hash may be known while the file has gone from the disk; this is a 404 as well.
    return (await files.serveFileWithRange(raw, join(folder, path), headers)) ?? missing();
  });
}
