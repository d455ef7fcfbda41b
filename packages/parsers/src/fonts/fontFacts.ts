/*
 * Tells the family, weight, style and some symbols of a font from its bytes, or guesses a family
 * from a file name alone. The signature of the file picks the reader, and each reader hands back
 * tables by tag that are loaded by a call. Names come first, because without a family nothing else
 * is read; weight and slant from the OS/2 table then fill in what the names leave open.
 */
import { isItalic, readNameTable, readTableDirectory, textAt, weightClassOf } from './sfnt.ts';
import { symbolsOf } from './symbols.ts';
import { readWoffTables } from './woff.ts';
import { readWoff2Tables, type Decompress } from './woff2.ts';

export interface FontFacts {
  family: string;
  weight?: string;
  style?: string;
  variable?: true;
  /** Some of its signs, where it has no text to show. */
  symbols?: string;
}

const WEIGHT_NAMES = ['Thin', 'ExtraLight', 'Light', 'Regular', 'Medium', 'SemiBold', 'Bold', 'ExtraBold', 'Black'];

/** Null for a file that is no font, or does not tell its name. */
export async function readFontFacts(file: Uint8Array, decompress: Decompress): Promise<FontFacts | null> {
  try {
    const tables = await tablesOf(file, decompress);
    // A missing table counts as an empty one, which yields no names and so ends in null below.
    const names = readNameTable((await tables.get('name')?.()) ?? new Uint8Array());
    // The names that Windows shows are there in every font; those of old Macs may be cut short.
    const nameOf = (id: number) =>
      (names.find((name) => name.id === id && name.platform === 3) ?? names.find((name) => name.id === id))?.text ||
      undefined;
    const family = nameOf(1);
    if (family === undefined) return null;

    const os2 = (await tables.get('OS/2')?.()) ?? new Uint8Array();
    // Name 16 is the family that all weights share. Where it exists, name 17, or else 2, is the
    // style and the OS/2 table is not asked for one.
    const shared = nameOf(16);
    const named =
      shared === undefined
        ? styleFromOs2(os2, family, nameOf(2) ?? '')
        : { family: shared, style: nameOf(17) ?? nameOf(2) ?? '' };
    // Null outside 100 to 900, so a font of 950 gets no weight here although its style may say
    // Black.
    const weight = weightClassOf(os2);
    const symbols = symbolsOf((await tables.get('cmap')?.()) ?? new Uint8Array());
    const facts: FontFacts = {
      family: named.family,
      ...(weight === null ? {} : { weight: String(weight) }),
      ...(symbols && { symbols }),
    };
    // A variable font covers a range of styles, so this replaces whichever single style was found.
    if (tables.has('fvar')) return { ...facts, style: 'Variable', variable: true };
    return named.style === '' ? facts : { ...facts, style: named.style };
  } catch {
    return null;
  }
}

async function tablesOf(file: Uint8Array, decompress: Decompress) {
  const signature = textAt(file, 0, 4);
  if (signature === 'wOF2') return readWoff2Tables(file, decompress);
  if (signature === 'wOFF') return readWoffTables(file);
  const records = await readTableDirectory((offset, length) => file.subarray(offset, offset + length), 0);
  return new Map(records.map(({ tag, offset, length }) => [tag, async () => file.subarray(offset, offset + length)]));
}

/** Some fonts put their weight into the name of the family: "Archivo Extra Bold". */
export function styleFromOs2(os2: Uint8Array, family: string, subfamily: string): { family: string; style: string } {
  // The italic bit lies in bytes 62 and 63; a shorter table leaves the style to the name table.
  if (os2.length < 64) return { family, style: subfamily };
  const weight = new DataView(os2.buffer, os2.byteOffset).getUint16(4);
  // 800 gives index 7, ExtraBold; 950 rounds to 10 and is held at index 8, Black.
  const name = WEIGHT_NAMES[Math.min(8, Math.max(0, Math.round(weight / 100) - 1))] ?? 'Regular';
  const italic = isItalic(os2);
  const style = italic ? (name === 'Regular' ? 'Italic' : `${name} Italic`) : name;
  if (name === 'Regular') return { family, style };

  const words = family.trim().split(/\s+/);
  // Two words are tried first, so that "Extra Bold" goes as a whole. The family keeps at least one
  // word, even if that word is a weight.
  for (const count of [2, 1]) {
    if (words.length > count && words.slice(-count).join('').toLowerCase() === name.toLowerCase()) {
      return { family: words.slice(0, -count).join(' '), style };
    }
  }
  return { family, style };
}

const STYLE_WORDS = new Set(
  [
    ...WEIGHT_NAMES,
    'Extra',
    'Semi',
    'Demi',
    'Ultra',
    'Heavy',
    'Book',
    'Italic',
    'Oblique',
    'Variable',
    'Font',
    'VF',
    'Condensed',
  ].map((word) => word.toLowerCase()),
);

/** "RedHatMono-SemiBold.woff2" is "Red Hat Mono". */
export function familyFromFileName(name: string): string | null {
  const bare = name.replace(/\.(?:woff2?|ttf|otf|ttc|otc)$/i, '');
  if (bare === '' || bare.startsWith('.')) return null;
  // The order matters: "IBMPlexSans" first becomes "IBMPlex Sans", and the last step then parts
  // the capitals into "IBM Plex Sans".
  const spaced = bare
    .replaceAll(/[_-]+/g, ' ')
    .replaceAll(/([a-z])([A-Z])/g, '$1 $2')
    .replaceAll(/([A-Z])([A-Z][a-z])/g, '$1 $2');
  const words = spaced.trim().split(/\s+/);
  // The last remaining word stays, so "Bold.ttf" is still "Bold".
  while (words.length > 1 && STYLE_WORDS.has(words.at(-1)!.toLowerCase())) words.pop();
  const family = words.join(' ');
  return family.length >= 2 ? family : null;
}
