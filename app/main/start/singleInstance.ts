import { withLockFile } from '@vantora/system/locks/withLockFile.ts';
import { createHash } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import type { Launch } from '../launchArguments.ts';

const busyAfterMs = 10_000;
/** The answer comes when the window is in front, and the running copy may itself be starting on a busy computer. */
const answerLimitMs = 120_000;
/** Longer than any quit takes. */
const closesWithinMs = 35_000;
const messageLimit = 1024 * 1024;

/** Systems cut the path of a socket off at about 104 bytes. */
function socketOf(dataFolder: string): string {
  const name = createHash('sha256').update(dataFolder).digest('hex').slice(0, 16);
  if (process.platform === 'win32') return `\\\\.\\pipe\\vantora-${name}`;
  const inside = join(dataFolder, 'running.sock');
  return Buffer.byteLength(inside) < 100
    ? inside
    : join(process.env.XDG_RUNTIME_DIR || tmpdir(), `vantora-${name}.sock`);
}

/** Leaves the other direction open, which reading by `for await` would not. */
function readAll(socket: Socket): Promise<string> {
  return new Promise((settle, fail) => {
    let text = '';
    socket.setEncoding('utf8').on('data', (part: string) => {
      text += part;
      if (text.length > messageLimit) socket.destroy(new Error('The message is too long.'));
    });
    socket.on('end', () => settle(text));
    socket.on('error', fail);
  });
}

/** A line to the running copy; nothing when none runs. */
async function reach(path: string): Promise<Socket | undefined> {
  const socket = connect({ path, allowHalfOpen: true });
  return new Promise((settle, fail) => {
    socket.once('connect', () => settle(socket));
    socket.once('error', (failure: NodeJS.ErrnoException) =>
      ['ECONNREFUSED', 'ENOENT', 'ENOTSOCK'].includes(failure.code ?? '') ? settle(undefined) : fail(failure),
    );
  });
}

function listen(server: Server, path: string): Promise<void> {
  return new Promise((settle, fail) => {
    server.once('error', fail);
    server.listen(path, () => {
      server.off('error', fail);
      settle();
    });
  });
}

/**
 * One copy of the app for each data folder. A later copy hands its launch over and gets a sentence for whoever started
 * it. `hear` is called for each, and answers that sentence; nothing, when it is closing: the later copy then takes its
 * place. `say` tells whoever waits for long why.
 */
export async function becomeOnlyCopy(
  dataFolder: string,
  launch: Launch,
  hear: (launch: Launch) => Promise<string | undefined>,
  say: (sentence: string) => void = () => undefined,
): Promise<{ first: true; stop: () => void } | { first: false; said: string }> {
  const path = socketOf(dataFolder);
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    socket.on('error', () => undefined); // the other copy gave up
    void readAll(socket)
      .then((text) => hear(JSON.parse(text) as Launch))
      .then((sentence) => socket.end(sentence ?? ''))
      .catch((failure: Error) => socket.destroy(failure));
  });
  const givesUpAt = Date.now() + closesWithinMs;
  for (;;) {
    // Two starts must not both find the socket of a killed copy, or the later would remove that of the earlier.
    const running = await withLockFile(join(dataFolder, 'starting.lock'), async () => {
      const found = await reach(path);
      if (found) return found;
      if (process.platform !== 'win32') await rm(path, { force: true });
      await listen(server, path);
      return undefined;
    });
    if (!running) return { first: true, stop: () => void server.close() };
    running.setTimeout(answerLimitMs, () => running.destroy(new Error('Vantora is running, but does not answer.')));
    const busy = globalThis.setTimeout(say, busyAfterMs, 'Vantora is running, but busy. Waiting for it…');
    running.end(JSON.stringify(launch));
    const said = await readAll(running)
      .catch((failure: NodeJS.ErrnoException) => {
        if (failure.code !== 'ECONNRESET' && failure.code !== 'EPIPE') throw failure;
        return ''; // it ended while it was asked
      })
      .finally(() => clearTimeout(busy));
    if (said) return { first: false, said };
    if (Date.now() > givesUpAt) throw new Error('An earlier Vantora is still closing. Start it again in a moment.');
    await setTimeout(200);
  }
}
