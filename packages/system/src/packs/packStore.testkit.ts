import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { onTestFinished } from 'vitest';

import { runFile } from '../process/runFile.ts';

type Answer = (file: Buffer, request: IncomingMessage, response: ServerResponse) => void;

/** As file stores answer: from the byte that is asked for. */
export const sendRest: Answer = (file, { headers }, response) => {
  const from = Number(/\d+/.exec(headers.range ?? '')?.[0] ?? 0);
  if (from >= file.length) return void response.writeHead(416).end();
  const part = { 'content-range': `bytes ${from}-${file.length - 1}/${file.length}` };
  response.writeHead(from ? 206 : 200, from ? part : {}).end(file.subarray(from));
};

/** A file store on this computer and a folder to work in, both for one test. */
export async function openPackStore() {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-packs-'));
  const files = new Map<string, Buffer>();
  const server = createServer((request, response) => {
    const file = files.get(request.url!.slice(1));
    store.ranges.push(request.headers.range ?? 'all');
    if (file) (store.next.shift() ?? sendRest)(file, request, response);
    else response.writeHead(404).end();
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(async () => {
    server.closeAllConnections();
    server.close();
    await rm(folder, { recursive: true, force: true });
  });

  const store = {
    folder,
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    /** What each request asked for. */
    ranges: [] as string[],
    /** How the next requests are answered. */
    next: [] as Answer[],
    offer(key: string, file: Buffer) {
      files.set(key, file);
      return { key, bytes: file.length, sha256: createHash('sha256').update(file).digest('hex') };
    },
    /** `prepare` may add to the folder before it is packed, and answers what tar is told besides. */
    async offerArchive(
      key: string,
      contents: Record<string, string | Buffer>,
      prepare: (source: string) => Promise<string[]> | string[] = () => ['.'],
    ) {
      const source = await mkdtemp(join(folder, 'source-'));
      for (const [path, content] of Object.entries(contents)) {
        await mkdir(dirname(join(source, path)), { recursive: true });
        await writeFile(join(source, path), content, { mode: 0o755 });
      }
      await runFile('tar', ['-czf', `${source}.tgz`, '-C', source, ...(await prepare(source))]);
      return store.offer(key, await readFile(`${source}.tgz`));
    },
  };
  return store;
}
