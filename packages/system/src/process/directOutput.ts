import { mkdtemp, rm } from 'node:fs/promises';
import { type Socket, connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

export interface DirectOutput {
  /** For the child's `stdout`. */
  forChild: Socket;
  /** Fills the buffer and answers true; false when the output ended before. One call at a time. */
  fill(buffer: Uint8Array): Promise<boolean>;
}

/**
 * Output that arrives in the reader's own memory. A child's usual output comes in ever new pieces of memory, which costs
 * five times as much as the reading itself. Undefined where the system cannot hand a socket to a child.
 */
export async function openDirectOutput(): Promise<DirectOutput | undefined> {
  if (process.platform === 'win32') return undefined;
  const folder = await mkdtemp(join(tmpdir(), 'vantora-output-'));
  const path = join(folder, 'socket');
  const server = createServer();
  try {
    await new Promise<void>((ready, failed) => server.once('error', failed).listen(path, ready));
    let wanted: { buffer: Uint8Array; filled: number; answer: (whole: boolean) => void } | undefined;
    const settle = (whole: boolean) => {
      const asked = wanted;
      wanted = undefined;
      asked?.answer(whole);
    };
    const accepted = new Promise<Socket>((settled) => server.once('connection', settled));
    // The next read's memory is asked for right after the last one, when the next buffer is not known yet.
    const between = new Uint8Array(1);
    const reader = connect({
      path,
      onread: {
        buffer: () => (wanted ? wanted.buffer.subarray(wanted.filled) : between),
        callback(bytes, read) {
          if (read.length === 1) wanted!.buffer[wanted!.filled] = read[0]!;
          wanted!.filled += bytes;
          if (wanted!.filled < wanted!.buffer.length) return true;
          settle(true);
          return false; // until the next buffer is there
        },
      },
    });
    let ended = false;
    const end = () => {
      ended = true;
      settle(false);
    };
    reader.on('end', end).on('close', end).on('error', end).pause();
    return {
      forChild: await accepted,
      fill: (buffer) =>
        new Promise((answer) => {
          if (ended) return answer(false);
          wanted = { buffer, filled: 0, answer };
          reader.resume();
        }),
    };
  } finally {
    server.close();
    await rm(folder, { recursive: true, force: true });
  }
}
