import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer } from 'node:http';
import { once } from 'node:events';
import type { AddressInfo } from 'node:net';
import { join, normalize } from 'node:path';

interface Sent {
  path: string;
  /** The first byte that was asked for, and how many were sent. */
  from: number;
  bytes: number;
}

/** Serves a folder of releases on this computer, and remembers what it has sent. */
export async function serveReleases(folder: string, port = 0) {
  const sent: Sent[] = [];
  const server = createServer((request, response) => {
    const path = normalize(decodeURIComponent(new URL(request.url!, 'http://localhost').pathname));
    const from = Number(/^bytes=(\d+)-$/.exec(request.headers.range ?? '')?.[1] ?? 0);
    void stat(join(folder, path)).then(
      ({ size }) => {
        const answer: Sent = { path, from, bytes: 0 };
        sent.push(answer);
        const part = { 'content-range': `bytes ${from}-${size - 1}/${size}` };
        response.writeHead(from ? 206 : 200, { 'content-length': size - from, ...(from && part) });
        const end = path.endsWith('.json') ? size : Math.min(size, feed.holdsAfter ?? size);
        if (end <= from) return;
        const rest = createReadStream(join(folder, path), { start: from, end: end - 1 });
        rest.on('data', (chunk) => (answer.bytes += chunk.length));
        rest.pipe(response, { end: end === size });
        response.on('close', () => rest.destroy());
      },
      () => response.writeHead(404).end(),
    );
  }).listen(port, '127.0.0.1');
  await once(server, 'listening');

  const feed = {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    sent,
    /** Downloads stand still after so many bytes of their file. */
    holdsAfter: undefined as number | undefined,
    close() {
      server.closeAllConnections();
      server.close();
    },
  };
  return feed;
}
