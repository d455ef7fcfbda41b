import { isShown } from '@vantora/studio-server/files/shownFiles.ts';
import { filmConnections, filmPolicy } from '@vantora/studio-server/preview/filmPolicy.ts';
import { openInside } from '@vantora/system/files/insideProject.ts';
import { randomUUID } from 'node:crypto';
import { type FileHandle, open } from 'node:fs/promises';
import { type IncomingMessage, type OutgoingHttpHeaders, type ServerResponse, createServer } from 'node:http';
import { createRequire } from 'node:module';
import type { AddressInfo } from 'node:net';
import { dirname, extname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { type WebSocket, WebSocketServer } from 'ws';

/** The kinds that a browser does not find out by itself. */
const kinds: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
};
const libraryFile = /^gsap\/([\w-]+(?:\/[\w-]+)*(?:\.min)?\.js)$/;

export interface FilmServer {
  /** Everything below it is served; it ends with a slash. Only who knows it is answered. */
  address: string;
  libraryBase: string;
  /** What the addresses of all sockets begin with. */
  sockets: string;
  /** Serves a text of our own, and answers its address. What `policy` does not allow it cannot do; a film's is usual. */
  offer(name: string, text: string, policy?: string): string;
  /** The address of a socket, and a promise of the one page that opens it. */
  awaitSocket(): { address: string; opened: Promise<WebSocket> };
  close(): void;
}

interface FilmServerOptions {
  /** For a person's own browser: the film is in an origin of its own, and no file is kept, since each may change meanwhile. */
  sealed: boolean;
}

/** One project for the browser that shows it: the page, its files, the timeline library, and a socket for each page that draws frames. */
export async function serveFilm(folder: string, { sealed }: FilmServerOptions): Promise<FilmServer> {
  const library = dirname(createRequire(import.meta.url).resolve('gsap/dist/gsap.min.js'));
  const key = randomUUID();
  const texts = new Map<string, { text: string; policy: string | undefined }>();
  const awaited = new Map<string, (socket: WebSocket) => void>();

  async function openFile(name: string) {
    const [, libraryPath] = libraryFile.exec(name) ?? [];
    if (libraryPath) return open(join(library, libraryPath));
    const path = name.replace(/^film\//, '');
    return (await isShown(folder, path)) ? openInside(folder, path) : undefined;
  }

  async function answer({ url = '', headers }: IncomingMessage, response: ServerResponse) {
    const path = decodeURIComponent(new URL(url, 'http://film').pathname).slice(1);
    if (!path.startsWith(`${key}/`)) return response.writeHead(404).end();
    const name = path.slice(key.length + 1);
    const kind = kinds[extname(name).toLowerCase()];
    const offered = texts.get(name);
    const common = {
      ...(kind && { 'content-type': kind }),
      'cache-control': sealed ? 'no-store' : 'max-age=3600',
      ...(offered?.policy ? { 'content-security-policy': offered.policy } : usualPolicy),
      'referrer-policy': 'no-referrer',
      // A page without an origin of its own may read what it was given: it knows the key.
      ...(sealed && { 'access-control-allow-origin': 'null' }),
    };
    if (offered) return response.writeHead(200, common).end(offered.text);

    const file = await openFile(name);
    if (!file) return response.writeHead(404).end();
    try {
      await sendFile(file, headers.range, response, common);
    } finally {
      await file.close();
    }
  }

  const server = createServer((request, response) => {
    answer(request, response).catch(() => {
      // A browser that seeks leaves in the middle of a file.
      if (response.headersSent) response.destroy();
      else response.writeHead(404).end();
    });
  });
  const sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false });
  server.on('upgrade', (request, connection, head) => {
    const opened = awaited.get(request.url ?? '');
    awaited.delete(request.url ?? '');
    if (!opened) return connection.destroy();
    sockets.handleUpgrade(request, connection, head, opened);
  });
  await new Promise<void>((ready, failed) => server.once('error', failed).listen(0, '127.0.0.1', ready));
  const { port } = server.address() as AddressInfo;
  const address = `http://127.0.0.1:${port}/${key}/`;
  const usualPolicy = { 'content-security-policy': filmPolicy([address], { sealed }), ...filmConnections };

  return {
    address,
    libraryBase: `${address}gsap`,
    sockets: `ws://127.0.0.1:${port}/${key}/`,
    offer(name, text, policy) {
      texts.set(name, { text, policy });
      return address + name;
    },
    awaitSocket() {
      const path = `/${key}/${randomUUID()}`;
      const opened = new Promise<WebSocket>((settle) => awaited.set(path, settle));
      return { address: `ws://127.0.0.1:${port}${path}`, opened };
    },
    close() {
      for (const socket of sockets.clients) socket.terminate();
      server.closeAllConnections();
      server.close();
    },
  };
}

async function sendFile(
  file: FileHandle,
  range: string | undefined,
  response: ServerResponse,
  common: OutgoingHttpHeaders,
): Promise<void> {
  const facts = await file.stat();
  if (!facts.isFile()) return void response.writeHead(404).end();
  const { size } = facts;
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(range ?? '') ?? [];
  const start = Number(from ?? 0);
  const end = Math.min(to ? Number(to) : Infinity, size - 1);
  if (from && start > end) return void response.writeHead(416, { 'content-range': `bytes */${size}` }).end();
  const part = from && { 'content-range': `bytes ${start}-${end}/${size}` };
  response.writeHead(from ? 206 : 200, {
    ...common,
    ...part,
    'accept-ranges': 'bytes',
    'content-length': end - start + 1,
  });
  if (size === 0) return void response.end();
  await pipeline(file.createReadStream({ start, end, autoClose: false }), response);
}
