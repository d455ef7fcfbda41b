import { textAt, viewOf } from './sfnt.ts';

const KNOWN_TAGS = (
  'cmap head hhea hmtx maxp name OS/2 post cvt  fpgm glyf loca prep CFF  VORG EBDT EBLC gasp hdmx kern LTSH PCLT VDMX vhea ' +
  'vmtx BASE GDEF GPOS GSUB EBSC JSTF MATH CBDT CBLC COLR CPAL SVG  sbix acnt avar bdat bloc bsln cvar fdsc feat fmtx fvar ' +
  'gvar hsty just lcar mort morx opbd prop trak Zapf Silf Glat Gloc Feat Sill'
)
  .match(/.{4} ?/g)!
  .map((tag) => tag.slice(0, 4));

/** Brotli; stops as soon as `wanted` bytes have come out, and never makes more. */
export type Decompress = (bytes: Uint8Array, wanted: number) => Promise<Uint8Array>;

/** A name table, and what stands before it, never comes near this. Files claim their sizes themselves. */
const MOST_BYTES = 64 * 1024 * 1024;

/** The tables of a WOFF2 font. Its stream is read once, and only as far as the last table that tells names, weight or signs. */
export function readWoff2Tables(file: Uint8Array, decompress: Decompress): Map<string, () => Promise<Uint8Array>> {
  const view = viewOf(file);
  if (textAt(file, 4, 4) === 'ttcf') throw new Error('A font collection');
  let at = 48;
  const readBase128 = () => {
    let value = 0;
    for (let count = 0; count < 5; count += 1) {
      const byte = view.getUint8(at++);
      value = value * 128 + (byte & 0x7f);
      if ((byte & 0x80) === 0) return value;
    }
    throw new Error('Bad UIntBase128');
  };

  const places = new Map<string, { start: number; length: number }>();
  let start = 0;
  for (let left = view.getUint16(12); left > 0; left -= 1) {
    const flags = view.getUint8(at++);
    const index = flags & 0x3f;
    const tag = index === 63 ? textAt(file, at, 4) : (KNOWN_TAGS[index] ?? `#${index}`);
    if (index === 63) at += 4;
    const version = flags >> 6;
    const isTransformed = tag === 'glyf' || tag === 'loca' ? version === 0 : version !== 0;
    const plainLength = readBase128();
    const length = isTransformed ? readBase128() : plainLength;
    places.set(tag, { start, length });
    start += length;
  }

  const needed = Math.max(
    0,
    ...['name', 'OS/2', 'cmap'].map((tag) => places.get(tag)).map((place) => (place ? place.start + place.length : 0)),
  );
  let stream: Promise<Uint8Array> | undefined;
  const readStream = () => {
    if (needed > MOST_BYTES) throw new Error('The font claims tables of an impossible size');
    const compressed = file.subarray(at, at + view.getUint32(20));
    return (stream ??= decompress(compressed, needed));
  };
  return new Map(
    [...places].map(([tag, place]) => [
      tag,
      async () => (await readStream()).subarray(place.start, place.start + place.length),
    ]),
  );
}
