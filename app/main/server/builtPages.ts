import { readFile } from 'node:fs/promises';
import { join, resolve, sep } from 'node:path';
import type { Hono } from 'hono';
import { rangedResponse } from './rangedResponse.ts';
import { mimeTypeOf } from './servedFiles.ts';
import type { ServerEnv } from './slots.ts';

export interface BuiltPagesParts {
  folder: string;
  port: () => number;
  /** Where pictures and films lie that do not ship with the app; without it they are missing. */
  mediaBase?: string | undefined;
  /** Other hosts that pages may show pictures and clips of. */
  libraryHosts?: readonly string[];
}

/**
 * Only the app's own scripts run beside the bridge; what a project shows comes from hosts of its own, in frames. Pictures
 * come from hosts that are named here: by a picture's address a stranger's text would tell another server what it stands beside.
 */
function pagePolicy(port: number, mediaHosts: readonly string[]): string {
  const mediaHost = mediaHosts.map((host) => ` ${host}`).join('');
  const pageHosts = `http://*.page.localhost http://*.page.localhost:${port}`;
  return [
    "default-src 'self'",
    "script-src 'self' 'wasm-unsafe-eval'",
    "style-src 'self' 'unsafe-inline'",
    `img-src 'self' data: blob: ${pageHosts}${mediaHost}`,
    `media-src 'self' data: blob: ${pageHosts}${mediaHost}`,
    `font-src 'self' data: ${pageHosts}`,
    "connect-src 'self' blob: data:",
    `frame-src 'self' ${pageHosts}`,
    "worker-src 'self' blob:",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; ');
}

/** The app's pages, each file read once. Every path that names no file opens the app, but for those of the API. */
export function installBuiltPages(
  routes: Hono<ServerEnv>,
  { folder, libraryHosts = [], mediaBase, port }: BuiltPagesParts,
) {
  const mediaHosts = [...(mediaBase ? [new URL(mediaBase).origin] : []), ...libraryHosts];
  const held = new Map<string, Uint8Array<ArrayBuffer>>();
  let elsewhere: Promise<Record<string, string>> | undefined;

  async function read(path: string): Promise<Uint8Array<ArrayBuffer> | undefined> {
    // Built names hold no letter that an address would escape.
    const file = resolve(folder, `.${path}`);
    if (path.includes('\0') || !file.startsWith(resolve(folder) + sep)) return undefined;
    const known = held.get(file);
    if (known) return known;
    try {
      const bytes = new Uint8Array(await readFile(file));
      held.set(file, bytes);
      return bytes;
    } catch (failure) {
      if (['ENOENT', 'EISDIR', 'ENOTDIR'].includes((failure as NodeJS.ErrnoException).code ?? '')) return undefined;
      throw failure;
    }
  }

  const readElsewhere = () =>
    readFile(join(folder, 'media.json'), 'utf8').then(
      (text) => JSON.parse(text) as Record<string, string>,
      (failure: NodeJS.ErrnoException): Record<string, string> => {
        if (failure.code === 'ENOENT') return {};
        throw failure;
      },
    );

  routes.get('*', async (context) => {
    let path = context.req.path === '/' ? '/index.html' : context.req.path;
    let bytes = await read(path);
    if (!bytes) {
      const name = mediaBase && (await (elsewhere ??= readElsewhere()))[path.slice(1)];
      if (name) return context.redirect(`${mediaBase}/${name}`);
      if (path.startsWith('/api/')) return context.json({ error: 'not found' }, 404);
      path = '/index.html';
      bytes = await read(path);
    }
    if (!bytes) return context.text('The pages of the app are missing. Install it again.', 500);
    const whole = bytes;
    const type = mimeTypeOf(path);
    const headers = {
      'content-type': type,
      'x-content-type-options': 'nosniff',
      'referrer-policy': 'no-referrer',
      // Built names carry a hash of their content; all others may change with the next version.
      'cache-control': path.startsWith('/assets/') ? 'private, max-age=31536000, immutable' : 'no-store',
      ...(type.startsWith('text/html') && { 'content-security-policy': pagePolicy(port(), mediaHosts) }),
    };
    return rangedResponse(context.req.header('range'), whole.length, headers, (span) =>
      span ? whole.subarray(span.first, span.last + 1) : whole,
    );
  });
}
