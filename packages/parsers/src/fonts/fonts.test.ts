/*
 * Checks the font readers against one real WOFF2 file and against small fonts built byte by byte.
 * The built fonts hold just the fields that the readers look at, so each expected value can be
 * traced to a number written here. Faces of a collection are also cut out and read again, which
 * ties the collection reader to the reader of single fonts.
 */
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { brotliDecompress } from 'node:zlib';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { familyFromFileName, readFontFacts, styleFromOs2 } from './fontFacts.ts';
import { symbolsOf } from './symbols.ts';
import { extractCollectionFace, readFontFaces } from './sfnt.ts';
import { readWoff2Tables } from './woff2.ts';

const decompress = (bytes: Uint8Array) => promisify(brotliDecompress)(bytes);

/** A font with nothing but its names and its weight. */
function makeFont(family: string, weight: number, base = 0): Uint8Array {
  // Names for Windows are big-endian UTF-16, while Node writes the little-endian form.
  const text = Buffer.from(family, 'utf16le').swap16();
  const name = Buffer.alloc(18 + text.length);
  // One record, with its text at byte 18: platform 3, name 1. The length has a single byte here,
  // so a family may have at most 127 UTF-16 units.
  name.set([0, 0, 0, 1, 0, 18, 0, 3, 0, 1, 4, 9, 0, 1, 0, text.length, 0, 0]);
  name.set(text, 18);
  const os2 = Buffer.alloc(64);
  os2.writeUInt16BE(weight, 4);
  // Bit 0 at byte 62 marks the font as italic, which is why all expected styles below are italic.
  os2.writeUInt16BE(1, 62);
  // 44 is the header of 12 bytes and two directory records of 16.
  const font = Buffer.alloc(44 + name.length + os2.length);
  font.set([0, 1, 0, 0, 0, 2]);
  for (const [index, [tag, table, offset]] of (
    [
      ['name', name, 44],
      ['OS/2', os2, 44 + name.length],
    ] as const
  ).entries()) {
    font.write(tag, 12 + index * 16);
    // Offsets count from the start of the file, not of the face, so a font within a collection
    // needs its own position added.
    font.writeUInt32BE(base + offset, 20 + index * 16);
    font.writeUInt32BE(table.length, 24 + index * 16);
    font.set(table, offset);
  }
  return font;
}

const reader = (bytes: Uint8Array) => (offset: number, length: number) => bytes.subarray(offset, offset + length);

test('a real WOFF2 font tells its family, and that it is variable', async () => {
  const { resolve } = createRequire(import.meta.url);
  const file = await readFile(resolve('@fontsource-variable/archivo/files/archivo-latin-wght-normal.woff2'));
  expect(await readFontFacts(file, decompress)).toMatchObject({ family: 'Archivo', variable: true });
  const collection = Uint8Array.from(file);
  // Bytes 4 to 7 of a WOFF2 file name the kind of font inside. The reader throws at once, and
  // `readFontFacts` turns that into null.
  collection.set(Buffer.from('ttcf'), 4);
  expect(() => readWoff2Tables(collection, decompress)).toThrow('A font collection');
  expect(await readFontFacts(collection, decompress)).toBeNull();
});

test.each([
  {
    why: 'icons, with a few letters for their names',
    ranges: [
      [0x61, 0x7a],
      [0xe0_00, 0xe0_40],
    ],
    shows: '\ue000\ue001',
  },
  {
    why: 'a text font with an arrow',
    ranges: [
      [0x41, 0x7a],
      [0x21_92, 0x21_92],
    ],
    shows: undefined,
  },
])('signs of $why', ({ ranges, shows }) => {
  // One more than the ranges, for the closing segment 0xFFFF that format 4 ends with.
  const count = ranges.length + 1;
  const cmap = Buffer.alloc(12 + 16 + count * 4);
  cmap.writeUInt16BE(1, 2);
  cmap.writeUInt32BE(12, 8);
  cmap.writeUInt16BE(4, 12);
  cmap.writeUInt16BE(count * 2, 18);
  for (const [at, [first, last]] of [...ranges, [0xff_ff, 0xff_ff]].entries()) {
    // The ends of all segments come first, then two spare bytes, then all starts.
    cmap.writeUInt16BE(last!, 26 + at * 2);
    cmap.writeUInt16BE(first!, 28 + count * 2 + at * 2);
  }
  // The icons have 65 symbols against 26 letters; the text font has one arrow against 52 letters.
  expect(symbolsOf(cmap)?.slice(0, 2)).toBe(shows);
});

test('a collection gives its faces, and each as a font of its own', async () => {
  const head = Buffer.alloc(20);
  head.write('ttcf');
  head.writeUInt32BE(2, 8);
  const first = makeFont('One', 700, 20);
  head.writeUInt32BE(20, 12);
  head.writeUInt32BE(20 + first.length, 16);
  const file = Buffer.concat([head, first, makeFont('Two', 950, 20 + first.length)]);
  const faces = await readFontFaces(reader(file));
  // 950 is outside the accepted weights, so the face falls back to 400, while the style read
  // further down is still Black.
  expect(faces.map(({ families, weight, style }) => [families, weight, style])).toEqual([
    [['One'], '700', 'italic'],
    [['Two'], '400', 'italic'],
  ]);
  const { bytes, format } = extractCollectionFace(file, faces[1]!.offset);
  expect(format).toBe('ttf');
  expect(await readFontFacts(bytes, decompress)).toEqual({ family: 'Two', style: 'Black Italic' });
  expect(await readFontFaces(reader(new Uint8Array(7)))).toEqual([]);
});

test('a weight in the name of a family is no part of it', () => {
  // The OS/2 table is the last 64 bytes of the built font.
  const os2 = makeFont('x', 800).subarray(-64);
  expect(styleFromOs2(os2, 'Archivo Extra Bold', '')).toEqual({ family: 'Archivo', style: 'ExtraBold Italic' });
  expect(styleFromOs2(os2, 'ExtraBold', '')).toEqual({ family: 'ExtraBold', style: 'ExtraBold Italic' });
});

test.each([
  ['RedHatMono-SemiBold.woff2', 'Red Hat Mono'],
  ['IBMPlexSans_Italic.ttf', 'IBM Plex Sans'],
  ['Bold.ttf', 'Bold'],
  ['.ttf', null],
])('%s is %s', (file, family) => {
  expect(familyFromFileName(file)).toBe(family);
});
