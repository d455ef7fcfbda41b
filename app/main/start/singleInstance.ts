import { createHash, randomUUID } from 'node:crypto';
import { rename, rm } from 'node:fs/promises';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Launch } from './host.ts';

const answerLimitMs = 10_000;
const messageLimit = 1024 * 1024;

/** Systems cut the path of a socket off at about 104 bytes. */
function socketOf(dataFolder: string): string {
  const name = createHash('sha256').update(dataFolder).digest('hex').slice(0, 16);
  if (process.platform === 'win32') return `\\\\.\\pipe\\vantora-${name}`;
  const inside = join(dataFolder, 'running.sock');
  return Buffer.byteLength(inside) < 100 ? inside : join(process.env.XDG_RUNTIME_DIR || tmpdir(), `vantora-${name}.sock`);
}

async function readAll(socket: Socket): Promise<string> {
  let text = '';
  for await (const part of socket.setEncoding('utf8')) {
    text += part as string;
    if (text.length > messageLimit) throw new Error('The message is too long.');
  }
  return text;
}

/** What the running copy says to it; nothing when none runs. */
async function handOver(path: string, launch: Launch): Promise<string | undefined> {
  const socket = connect({ path, allowHalfOpen: true });
  try {
    await new Promise<void>((settle, fail) => {
      socket.once('connect', settle);
      socket.once('error', fail);
    });
  } catch (failure) {
    if (['ECONNREFUSED', 'ENOENT', 'ENOTSOCK'].includes((failure as NodeJS.ErrnoException).code ?? '')) return undefined;
    throw failure;
  }
  socket.setTimeout(answerLimitMs, () => socket.destroy(new Error('Vantora is running, but does not answer.')));
  socket.end(JSON.stringify(launch));
  return readAll(socket);
}

async function listen(server: Server, path: string): Promise<boolean> {
  return new Promise((settle, fail) => {
    const failed = (failure: NodeJS.ErrnoException) => (failure.code === 'EADDRINUSE' ? settle(false) : fail(failure));
    server.once('error', failed);
    server.listen(path, () => {
      server.off('error', failed);
      settle(true);
    });
  });
}

/**
 * One copy of the app for each data folder. A later copy hands its launch over and gets a sentence for whoever started
 * it. `hear` is called for each, and answers that sentence.
 */
export async function becomeOnlyCopy(
  dataFolder: string,
  launch: Launch,
  hear: (launch: Launch) => Promise<string>,
): Promise<{ first: true; stop: () => void } | { first: false; said: string }> {
  const path = socketOf(dataFolder);
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    socket.on('error', () => undefined); // the other copy gave up
    void readAll(socket)
      .then((text) => hear(JSON.parse(text) as Launch))
      .then((sentence) => socket.end(sentence))
      .catch((failure: Error) => socket.destroy(failure));
  });
  for (;;) {
    if (await listen(server, path)) return { first: true, stop: () => void server.close() };
    const said = await handOver(path, launch);
    if (said !== undefined) return { first: false, said };
    // Left behind by a copy that was killed. Moved before it is removed, and asked again: another start may have put
    // its own socket there meanwhile.
    const aside = `${path}.${randomUUID().slice(0, 8)}`;
    if (!(await rename(path, aside).then(() => true, () => false))) continue;
    const late = await handOver(aside, launch).catch(() => undefined);
    if (late !== undefined) {
      await rename(aside, path);
      return { first: false, said: late };
    }
    await rm(aside, { force: true });
  }
}
