/*
 * Turns the directory of a WOFF font, 20 bytes an entry from byte 44 on, into a map from tag to a
 * function that gives the table's bytes. Nothing is unpacked until such a function is called, and
 * each call unpacks anew. A table whose packed length is not below its full size is handed out as
 * it stands, as a view into `file`.
 */
import { textAt, viewOf } from './sfnt.ts';

const MOST_BYTES = 16 * 1024 * 1024;

/** The tables of a WOFF font, each packed for itself. */
export function readWoffTables(file: Uint8Array): Map<string, () => Promise<Uint8Array>> {
  const view = viewOf(file);
  const tables = new Map<string, () => Promise<Uint8Array>>();
  for (let entry = 0; entry < view.getUint16(12); entry++) {
    const at = 44 + entry * 20;
    const [offset, packed, size] = [4, 8, 12].map((field) => view.getUint32(at + field)) as [number, number, number];
    const bytes = file.subarray(offset, offset + packed);
    tables.set(textAt(file, at, 4), async () => (packed < size ? inflate(bytes, size) : bytes));
  }
  return tables;
}

/** Files claim their sizes themselves. */
async function inflate(bytes: Uint8Array, size: number): Promise<Uint8Array> {
  if (size > MOST_BYTES) throw new Error('The table is too large.');
  const table = new Uint8Array(size);
  let at = 0;
  const stream = new Blob([bytes.slice()]).stream().pipeThrough(new DecompressionStream('deflate'));
  for (const reader = stream.getReader(); ;) {
    const { done, value } = await reader.read();
    if (done) return table.subarray(0, at);
    // Checked before the write, since `set` throws past the end of the array. Output that falls
    // short is returned at its true length.
    if (at + value.length > size) throw new Error('The table is larger than it says.');
    table.set(value, at);
    at += value.length;
  }
}
