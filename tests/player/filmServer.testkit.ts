/*
 * Runs a small HTTP server on a free local port for the browser tests. A request is matched with
 * the given pages first, then with the GSAP build, and last with a file of the folder. The caller
 * gets the address once listening has begun, and has to call close when done.
 */
import { createReadStream, statSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join } from 'node:path';

const types: Record<string, string> = {
  '.mp4': 'video/mp4',
  '.js': 'text/javascript',
  '.wav': 'audio/wav',
  '.svg': 'image/svg+xml',
};

/** Serves pages given as text, and the files of one folder in byte ranges, which seeking in a video needs. */
export async function serveFilm(folder: string, pages: Record<string, string>) {
  const server = createServer((request, response) => {
    const path = new URL(request.url!, 'http://local').pathname;
    // Left without an answer: the request stays pending until its connection is closed.
    if (path.startsWith('/unanswered')) return;
    response.setHeader('Access-Control-Allow-Origin', '*');
    response.setHeader('Cache-Control', 'no-store');
    const page = pages[path];
    if (page !== undefined)
      return void response.setHeader('Content-Type', types[extname(path)] ?? 'text/html').end(page);
    const file = path === '/gsap.js' ? 'node_modules/gsap/dist/gsap.min.js' : join(folder, decodeURIComponent(path));
    const size = statSync(file, { throwIfNoEntry: false })?.size;
    if (size === undefined) return void response.writeHead(404).end();
    const range = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '');
    const start = Number(range?.[1] ?? 0);
    // Both ends count, so bytes=0-99 is 100 bytes long. An open end, as in bytes=100-, runs to the
    // last byte, size - 1.
    const end = range?.[2] ? Number(range[2]) : size - 1;
    response.writeHead(range ? 206 : 200, {
      'Content-Type': types[extname(file)] ?? 'application/octet-stream',
      'Accept-Ranges': 'bytes',
      'Content-Length': end - start + 1,
      ...(range && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
    });
    createReadStream(file, { start, end }).pipe(response);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () =>
      new Promise((resolve) => {
        // Without this, close would wait for the requests that are still open.
        server.closeAllConnections();
        server.close(resolve);
      }),
  };
}
