import { openInside } from '@vantora/system/files/insideProject.ts';
import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { type IncomingMessage, type ServerResponse, createServer } from 'node:http';
import { createRequire } from 'node:module';
import type { AddressInfo } from 'node:net';
import { dirname, extname, join } from 'node:path';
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

/** One project for the browser that renders it: the page, its files, the timeline library, and a socket for each lane. */
export async function serveFilm(folder: string): Promise<FilmServer> {
  const library = dirname(createRequire(import.meta.url).resolve('gsap/dist/gsap.min.js'));
  const key = randomUUID();
  const texts = new Map<string, string>();
  const awaited = new Map<string, (socket: WebSocket) => void>();

  async function read(path: string): Promise<Buffer | string> {
    const text = texts.get(path);
    if (text !== undefined) return text;
    const [, libraryPath] = libraryFile.exec(path) ?? [];
    if (libraryPath) return readFile(join(library, libraryPath));
    const file = await openInside(folder, path.replace(/^film\//, ''));
    try {
      return await file.readFile();
    } finally {
      await file.close();
    }
  }

  async function answer({ url = '', headers }: IncomingMessage, response: ServerResponse) {
    const path = decodeURIComponent(new URL(url, 'http://film').pathname).slice(1);
    if (!path.startsWith(`${key}/`)) return response.writeHead(404).end();
    const name = path.slice(key.length + 1);
    const content = await read(name);
    const kind = kinds[extname(name).toLowerCase()];
    const range = /^bytes=(\d+)-(\d*)$/.exec(headers.range ?? '');
    const common = { ...(kind && { 'content-type': kind }), 'accept-ranges': 'bytes', 'cache-control': 'max-age=3600' };
    if (!range || typeof content === 'string') return response.writeHead(200, common).end(content);
    const first = Number(range[1]);
    const last = Math.min(range[2] ? Number(range[2]) : Infinity, content.length - 1);
    const part = { 'content-range': `bytes ${first}-${last}/${content.length}` };
    return response.writeHead(206, { ...common, ...part }).end(content.subarray(first, last + 1));
  }

  const server = createServer((request, response) => {
    answer(request, response).catch(() => response.writeHead(404).end());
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
