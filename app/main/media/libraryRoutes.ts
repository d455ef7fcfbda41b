import type { MediaLibrary } from '@vantora/agent-runtime/media/mediaLibrary.ts';
import { PREVIEW_PROXY_PARAM } from '@vantora/core/marks.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { whyConverted, type ProjectMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import type { PlayableCopies } from '@vantora/studio-server/media/playableCopies.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Hono } from 'hono';
import { join } from 'node:path';
import type { ServedFiles } from '../server/servedFiles.ts';
import type { ServerEnv } from '../server/slots.ts';

export interface LibraryRouteParts {
  library: MediaLibrary;
  /** Holds the library's files. */
  folder: Folder;
  files: Pick<ServedFiles, 'serveFileWithRange'>;
  media: Pick<ProjectMediaFacts, 'factsOf'>;
  copies: Pick<PlayableCopies, 'copyOf'>;
}

/** Files of the library, and of its films copies that every browser plays. */
export function installLibraryRoutes(routes: Hono<ServerEnv>, parts: LibraryRouteParts): void {
  const { library, folder, files, media, copies } = parts;

  async function findCopy(path: string, signal: AbortSignal): Promise<string | undefined> {
    const facts = await media.factsOf(folder, path);
    const converted = facts ? whyConverted(facts) : undefined;
    return converted && join(folder, await copies.copyOf(folder, path, converted.variant, signal));
  }

  routes.get('/library/:sha', async (context) => {
    const { raw } = context.req;
    const missing = () => context.text('not found', 404);
    const found = await library.pathOf(context.req.param('sha'));
    if (!found) return missing();
    try {
      const asksCopy = context.req.query(PREVIEW_PROXY_PARAM) !== undefined;
      const file = asksCopy ? await findCopy(found.cachedPath, raw.signal) : found.path;
      const headers = { 'cache-control': 'private, max-age=3600', 'x-content-type-options': 'nosniff' };
      return (file && (await files.serveFileWithRange(raw, file, headers))) || missing();
    } catch (failure) {
      if (!raw.signal.aborted) noteError(failure, 'libraryCopy');
      return context.text('proxy transcode failed', 502);
    }
  });
}
