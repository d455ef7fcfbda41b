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

/**
 * The lines of a file of records. Node's own reader of lines also ends one at U+2028, which people paste and which may
 * stand in the texts of JSON as it is.
 */
export async function* recordLines(stream: Readable): AsyncGenerator<string> {
  let partial = '';
  stream.setEncoding('utf8');
  for await (const chunk of stream as AsyncIterable<string>) {
    const [rest = '', ...begun] = chunk.split('\n');
    partial += rest;
    for (const next of begun) {
      yield partial;
      partial = next;
    }
  }
  if (partial) yield partial;
}
