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
  /** Of everything below; ends with a slash. Only who knows it is answered. */
  address: string;
  libraryBase: string;
  /** Serves a text of our own, and answers its address. */
  offer(name: string, text: string): string;
  /** The address of a socket, and a promise of the one page that opens it. */
  awaitSocket(): { address: string; opened: Promise<WebSocket> };
  close(): void;
}

/**
 * One project for the browser that shows it: the page, its files, the timeline library, and a socket for each lane of a
 * render. `changes`: the files may change meanwhile, so the browser keeps none.
 */
export async function serveFilm(folder: string, { changes = false } = {}): Promise<FilmServer> {
  const library = dirname(createRequire(import.meta.url).resolve('gsap/dist/gsap.min.js'));
  const key = randomUUID();
  const texts = new Map<string, string>();
  const awaited = new Map<string, (socket: WebSocket) => void>();

  function openFile(name: string) {
    const [, libraryPath] = libraryFile.exec(name) ?? [];
    return libraryPath ? open(join(library, libraryPath)) : openInside(folder, name.replace(/^film\//, ''));
  }

  async function answer({ url = '', headers }: IncomingMessage, response: ServerResponse) {
    const path = decodeURIComponent(new URL(url, 'http://film').pathname).slice(1);
    if (!path.startsWith(`${key}/`)) return response.writeHead(404).end();
    const name = path.slice(key.length + 1);
    const kind = kinds[extname(name).toLowerCase()];
    const common = { ...(kind && { 'content-type': kind }), 'cache-control': changes ? 'no-store' : 'max-age=3600' };
    const text = texts.get(name);
    if (text !== undefined) return response.writeHead(200, common).end(text);

    const file = await openFile(name);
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

  return {
    address,
    libraryBase: `${address}gsap`,
    offer(name, text) {
      texts.set(name, text);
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
