const SIGNATURE = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a];
/** Words, dates and camera notes: nothing that is seen. */
const REMOVED = new Set(['tEXt', 'zTXt', 'iTXt', 'tIME', 'eXIf']);
/** PQ and HLG: programs that write such pictures keep more of their light in other chunks. */
const HDR_TRANSFERS = new Set([16, 18]);

/** A PNG without what nobody sees; null where nothing was taken out, or the bytes are no whole PNG. */
export function stripPngChunks(png: Uint8Array): Uint8Array | null {
  if (SIGNATURE.some((byte, index) => png[index] !== byte)) return null;
  const view = new DataView(png.buffer, png.byteOffset, png.byteLength);
  const kept: Uint8Array[] = [png.subarray(0, 8)];
  let removed = false;
  for (let at = 8; at + 12 <= png.length;) {
    const end = at + 12 + view.getUint32(at);
    if (end > png.length) return null;
    const type = String.fromCharCode(...png.subarray(at + 4, at + 8));
    if (type === 'cICP' && HDR_TRANSFERS.has(png[at + 9] ?? 0)) return null;
    if (REMOVED.has(type)) removed = true;
    else kept.push(png.subarray(at, end));
    at = end;
  }
  if (!removed) return null;
  const result = new Uint8Array(kept.reduce((sum, chunk) => sum + chunk.length, 0));
  let at = 0;
  for (const chunk of kept) {
    result.set(chunk, at);
    at += chunk.length;
  }
  return result;
}
