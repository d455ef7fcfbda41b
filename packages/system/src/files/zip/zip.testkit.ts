/*
 * Builds zip archives in memory, headers included, so that tests can make the list lie through
 * `says`. Headers with data and the list grow side by side, and are joined with the end record
 * last.
 */
import { crc32, deflateRawSync } from 'node:zlib';

export interface Zipped {
  name: string;
  text?: string;
  stored?: boolean;
  /** What the list says, where that is not the truth. */
  says?: { name?: string; size?: number; packed?: number; mode?: number; checksum?: number };
}

/** Little-endian fields as pairs of width and value. */
function fields(...pairs: [2 | 4, number][]): Buffer {
  return Buffer.concat(pairs.map(([width, value]) => Buffer.from(new Uint32Array([value]).buffer).subarray(0, width)));
}

/**
 * `facts` goes into both headers, so a false size or checksum stands in both, while a false name
 * stands in the list alone. It needs as many bytes as the true one, whose length both headers
 * state.
 */
export function zipOf(entries: Zipped[], comment = Buffer.alloc(0)): Buffer {
  let [body, list] = [Buffer.alloc(0), Buffer.alloc(0)];
  for (const { name, text = '', stored = false, says = {} } of entries) {
    const bytes = stored ? Buffer.from(text) : deflateRawSync(text);
    const [own, listed] = [Buffer.from(name), Buffer.from(says.name ?? name)];
    const facts = fields(
      [2, 20], [2, 0], [2, stored ? 0 : 8], [4, 0], [4, says.checksum ?? crc32(text)],
      [4, says.packed ?? bytes.length], [4, says.size ?? Buffer.byteLength(text)], [2, own.length], [2, 0],
    ); // prettier-ignore
    const place = fields([4, 0], [4, 0], [2, says.mode ?? 0], [4, body.length]);
    // Has to come before `body` grows, as `place` holds the offset at which this entry's header
    // will start.
    list = Buffer.concat([list, fields([4, 0x02014b50], [2, 0x0314]), facts, place, listed]);
    body = Buffer.concat([body, fields([4, 0x04034b50]), facts, own, bytes]);
  }
  const count = entries.length;
  const end = fields([4, 0x06054b50], [4, 0], [2, count], [2, count], [4, list.length], [4, body.length]);
  return Buffer.concat([body, list, end, fields([2, comment.length]), comment]);
}
