import { Duplex } from 'node:stream';
import type { MessagePort } from 'node:worker_threads';

/** So much gathers while the other thread has not yet asked for more, and then goes in one piece. */
const gatherBytes = 1 << 20;

/** One end of a pipe between two threads: a writer waits for a slow reader, and each hears when the other has gone. */
export function portStream(port: MessagePort): Duplex {
  let written: ((failure?: Error) => void) | undefined;
  let owesWord = false;

  const stream = new Duplex({
    highWaterMark: gatherBytes,
    writev(pieces, done) {
      const chunks = pieces.map(({ chunk }) => chunk as Buffer);
      // Memory of its own, which is handed over instead of copied once more.
      const bytes = Buffer.allocUnsafeSlow(chunks.reduce((sum, { length }) => sum + length, 0));
      chunks.reduce((at, chunk) => at + chunk.copy(bytes, at), 0);
      written = done;
      port.postMessage(bytes.buffer, [bytes.buffer]);
    },
    final(done) {
      port.postMessage('end');
      done();
    },
    read() {
      if (owesWord) port.postMessage('more');
      owesWord = false;
    },
    destroy(failure, done) {
      port.close();
      done(failure);
    },
  });
  const settleWrite = (failure?: Error) => {
    const done = written;
    written = undefined;
    done?.(failure);
  };

  port.on('message', (message: ArrayBuffer | 'more' | 'end') => {
    if (message === 'more') return settleWrite();
    owesWord = message !== 'end';
    stream.push(message === 'end' ? null : Buffer.from(message));
  });
  port.on('close', () => {
    stream.push(null);
    settleWrite(Object.assign(new Error('The other end has closed.'), { code: 'EPIPE' }));
    stream.end();
  });
  return stream;
}
