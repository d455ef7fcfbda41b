import type { Readable } from 'node:stream';

/** Calls `onLine` for each line, whichever way lines end; the last one needs no end. Long lines cost no more. */
export function readLines(stream: Readable, onLine: (line: string) => void): void {
  let partial = '';
  let afterReturn = false;
  stream.setEncoding('utf8');
  stream.on('data', (chunk: string) => {
    const text = afterReturn && chunk.startsWith('\n') ? chunk.slice(1) : chunk;
    afterReturn = chunk.endsWith('\r');
    const pieces = text.split(/\r\n|\n|\r/);
    const rest = pieces.pop()!;
    for (const piece of pieces) {
      const line = partial + piece;
      partial = '';
      onLine(line);
    }
    partial += rest;
  });
  stream.on('end', () => {
    if (partial) onLine(partial);
  });
}
