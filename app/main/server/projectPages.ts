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

function partsOf(path: string): string[] | undefined {
  try {
    return path.split('/').slice(1).map(decodeURIComponent);
  } catch {
    return undefined;
  }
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
    const parts = partsOf(url.pathname);
    const type = mimeTypes[extname(parts?.at(-1) ?? '').toLowerCase()];
    if (folder === undefined || !parts || type === undefined || !['GET', 'HEAD'].includes(request.method))
      return undefined;

    const path = parts.join('/');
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
