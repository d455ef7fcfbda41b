import { decodePath } from '@vantora/core/references/projectPaths.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { isShown } from '@vantora/studio-server/files/shownFiles.ts';
import { filmConnections } from '@vantora/studio-server/preview/filmPolicy.ts';
import { insideProject, readInside } from '@vantora/system/files/insideProject.ts';
import { noteGuardRefusal } from '@vantora/system/reports/noteGuardRefusal.ts';
import { extname } from 'node:path';
import { mimeTypes } from './mimeTypes.data.ts';
import { bootstrapOffset, pagePolicy } from './pagePolicy.ts';
import type { ServedFiles } from './servedFiles.ts';
import type { PageHost } from './studioServer.ts';

export interface ProjectPagesParts {
  files: ServedFiles;
  /** The project that a host name stands for. Names must not be guessable: they are the only proof asked here. */
  folderOf: (host: string) => string | undefined;
  /** Scripts that run before the page's own. */
  scripts: (query: URLSearchParams) => string;
}

/** All get the same answer, but a path that leads out of the project is worth a report. */
async function refuse(folder: string, path: string): Promise<undefined> {
  await insideProject(folder, path).catch((failure: unknown) => {
    if (failure instanceof Refusal) noteGuardRefusal('page', 'outside', folder);
  });
}

/** A project's pages and files, each project on an origin of its own. */
export function createProjectPages({ files, folderOf, scripts }: ProjectPagesParts): PageHost {
  return async (request, host) => {
    const url = new URL(request.url);
    const folder = folderOf(host);
    const path = decodePath(url.pathname.slice(1));
    const type = mimeTypes[extname(path).toLowerCase()];
    if (folder === undefined || type === undefined || !['GET', 'HEAD'].includes(request.method)) return undefined;

    if (!(await isShown(folder, path))) return refuse(folder, path);
    const headers = {
      'content-type': type,
      'content-security-policy': pagePolicy(url.origin),
      ...filmConnections,
      'cache-control': 'no-store',
    };
    if (!type.startsWith('text/html'))
      return (await files.serveProjectFile(request, folder, path, headers)) ?? refuse(folder, path);

    const bytes = await readInside(folder, path).catch(() => undefined);
    if (!bytes) return refuse(folder, path);
    const at = bootstrapOffset(bytes);
    const page = Buffer.concat([bytes.subarray(0, at), Buffer.from(scripts(url.searchParams)), bytes.subarray(at)]);
    return new Response(request.method === 'HEAD' ? null : page, {
      headers: { ...headers, 'x-content-type-options': 'nosniff' },
    });
  };
}
