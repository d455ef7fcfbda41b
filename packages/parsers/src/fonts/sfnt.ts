/** What a font file says of itself. Numbers in it are big-endian. */

/** Reads part of a file; shorter at its end. */
export type ReadBytes = (offset: number, length: number) => Promise<Uint8Array> | Uint8Array;

export interface TableRecord {
  tag: string;
  checksum: number;
  offset: number;
  length: number;
}

const NAME_TABLE_BYTES = 1024 * 1024;
const MOST_FACES = 256;

/**
 * The offset is passed on because a subarray shares its buffer; without it, numbers would be read
 * from the start of the whole file.
 */
export const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
export const textAt = (bytes: Uint8Array, from: number, length: number) =>
  String.fromCharCode(...bytes.subarray(from, from + length));

export async function readTableDirectory(read: ReadBytes, faceOffset: number): Promise<TableRecord[]> {
  const head = await read(faceOffset, 12);
  if (head.length < 12) return [];
  const records = await read(faceOffset + 12, viewOf(head).getUint16(4) * 16);
  const view = viewOf(records);
  // Counts the records that were really read, not those the header promises, so a file cut short
  // gives fewer and a partial last one is dropped.
  return Array.from({ length: Math.floor(records.length / 16) }, (_, index) => ({
    tag: textAt(records, index * 16, 4),
    checksum: view.getUint32(index * 16 + 4),
    offset: view.getUint32(index * 16 + 8),
    length: view.getUint32(index * 16 + 12),
  }));
}

export interface NameRecord {
  id: number;
  platform: number;
  text: string;
}

export function readNameTable(table: Uint8Array): NameRecord[] {
  if (table.length < 6) return [];
  const view = viewOf(table);
  const [count, storage] = [view.getUint16(2), view.getUint16(4)];
  const records: NameRecord[] = [];
  // Each record takes 12 bytes. The loop ends at the promised count or where no whole record fits
  // any more.
  for (let at = 6; at + 12 <= table.length && records.length < count; at += 12) {
    const platform = view.getUint16(at);
    // The text lies at the table's storage offset plus the record's own; `subarray` shortens
    // whatever would reach past the end.
    const start = storage + view.getUint16(at + 10);
    const bytes = table.subarray(start, start + view.getUint16(at + 8));
    const text = new TextDecoder(platform === 1 ? 'latin1' : 'utf-16be').decode(bytes).trim();
    records.push({ id: view.getUint16(at + 6), platform, text });
  }
  return records;
}

/** Names that a font answers to: its family, and the one that all its weights share. */
function nameTableFamilies(table: Uint8Array): string[] {
  // Both names are often equal, so the set keeps a shared one once.
  const families = readNameTable(table).filter(({ id, text }) => [1, 16].includes(id) && text !== '');
  return [...new Set(families.map(({ text }) => text))];
}

export interface FaceInfo {
  /** Where the face begins in its file. */
  offset: number;
  families: string[];
  weight: string;
  style: 'normal' | 'italic';
}

/** The faces of a font file or a collection; none for a file that is neither. */
export async function readFontFaces(read: ReadBytes): Promise<FaceInfo[]> {
  try {
    const head = await read(0, 12);
    if (head.length < 12) return [];
    const isCollection = textAt(head, 0, 4) === 'ttcf';
    // A collection has its number of faces at byte 8 and their offsets from byte 12; any other
    // file is tried as a single face at 0.
    const offsets = isCollection ? await readOffsets(read, viewOf(head).getUint32(8)) : [0];
    const faces = [];
    for (const offset of offsets) faces.push(await readFaceInfo(read, offset));
    return faces.filter((face) => face !== null);
  } catch {
    return []; // one bad file does not end the search through a folder
  }
}

async function readOffsets(read: ReadBytes, count: number): Promise<number[]> {
  // The count comes from the file, so the cap keeps this read to 1024 bytes at most.
  const bytes = await read(12, Math.min(count, MOST_FACES) * 4);
  return Array.from({ length: Math.floor(bytes.length / 4) }, (_, index) => viewOf(bytes).getUint32(index * 4));
}

async function readFaceInfo(read: ReadBytes, offset: number): Promise<FaceInfo | null> {
  const tables = await readTableDirectory(read, offset);
  const name = tables.find(({ tag }) => tag === 'name');
  // Without names there is nothing to find the face by; the caller filters the null out.
  if (!name) return null;
  const os2 = tables.find(({ tag }) => tag === 'OS/2');
  // 64 bytes reach just far enough for the italic bit, the last field needed here.
  const metrics = os2 ? await read(os2.offset, Math.min(os2.length, 64)) : new Uint8Array();
  return {
    offset,
    families: nameTableFamilies(await read(name.offset, Math.min(name.length, NAME_TABLE_BYTES))),
    weight: String(weightClassOf(metrics) ?? 400),
    style: isItalic(metrics) ? 'italic' : 'normal',
  };
}

/**
 * Null means no usable weight, and callers differ in what they do then: `readFaceInfo` takes 400,
 * `readFontFacts` leaves the weight out.
 */
export function weightClassOf(os2: Uint8Array): number | null {
  const weight = os2.length < 6 ? 0 : viewOf(os2).getUint16(4);
  return weight >= 100 && weight <= 900 ? weight : null;
}

export function isItalic(os2: Uint8Array): boolean {
  return os2.length >= 64 && (viewOf(os2).getUint16(62) & 1) === 1;
}

/** One face of a collection as a font of its own. */
export function extractCollectionFace(file: Uint8Array, offset: number): { bytes: Uint8Array; format: 'otf' | 'ttf' } {
  const source = viewOf(file);
  const count = source.getUint16(offset + 4);
  // Positions of the directory records within the collection, behind the 12 bytes of the face's
  // header.
  const records = Array.from({ length: count }, (_, index) => offset + 12 + index * 16);
  const padded = (length: number) => Math.ceil(length / 4) * 4;
  const dataStart = 12 + count * 16;
  const claimed = records.reduce((sum, at) => sum + padded(source.getUint32(at + 12)), 0);
  // Padding adds at most 3 bytes to a table, so tables of 10 and 5 bytes take 12 + 8 = 20, within
  // 15 + 6. The check stands before the allocation, as the lengths come from the file and could
  // ask for gigabytes.
  if (claimed > file.length + count * 3) throw new Error('The font claims tables that are larger than its file');
  const bytes = new Uint8Array(dataStart + claimed);
  const target = viewOf(bytes);
  // Header and directory are copied as they are; of these only the offsets are wrong in the new
  // file, and the loop replaces them.
  bytes.set(file.subarray(offset, dataStart + offset));

  let at = dataStart;
  for (const [index, record] of records.entries()) {
    const [start, length] = [source.getUint32(record + 8), source.getUint32(record + 12)];
    // The offset is the third field of a record, 8 bytes in. With two tables the first one lands
    // at 44.
    target.setUint32(12 + index * 16 + 8, at);
    bytes.set(file.subarray(start, start + length), at);
    // Moves on by the padded length so that each table starts at a multiple of 4; the gap keeps
    // the zeros of the new array.
    at += padded(length);
  }
  return { bytes, format: textAt(bytes, 0, 4) === 'OTTO' ? 'otf' : 'ttf' };
}
