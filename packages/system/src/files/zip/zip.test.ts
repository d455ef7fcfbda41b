/*
 * Builds small archives in memory, writes them to a fresh temporary folder and unpacks them there.
 * Archives whose structure is wrong must be refused before the target folder exists; those whose
 * data belies the list are noticed only while it is being written, and may leave a short file
 * behind.
 */
import { mkdtemp, readFile, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';

import { unpackZip } from './unpackZip.ts';
import { type Zipped, zipOf } from './zip.testkit.ts';

let root = '';
beforeEach(async () => void (root = await mkdtemp(join(tmpdir(), 'zip-'))));
afterEach(() => rm(root, { recursive: true, force: true }));

/**
 * The limits are low so that five entries, or 1001 bytes, already go beyond them.
 */
async function unpack(zip: Buffer) {
  await writeFile(join(root, 'a.zip'), zip);
  return unpackZip(join(root, 'a.zip'), join(root, 'out'), { maxEntries: 4, maxUnpackedBytes: 1000 });
}

test('folders, packed, stored and empty files come out, also behind the longest comment that looks like an end', async () => {
  // The comment begins with a complete end record, which the search from the back meets first.
  // Zeros follow it, so it does not end with the file and is passed over.
  const comment = Buffer.concat([zipOf([]), Buffer.alloc(65_535 - 22)]);
  const files = [{ name: 'a/' }, { name: 'a/b/ü', text: 'ab'.repeat(99) }, { name: 'c', text: 'c', stored: true }];
  // Four entries just reach the limit; the folder is not counted among the files written.
  expect(await unpack(zipOf([...files, { name: 'd', stored: true }], comment))).toBe(3);
  const texts = await Promise.all(['a/b/ü', 'c', 'd'].map((name) => readFile(join(root, 'out', name), 'utf8')));
  expect(texts).toEqual(['ab'.repeat(99), 'c', '']);
});

const named = (...names: string[]) => names.map((name) => ({ name }));

// In an empty archive byte 4 belongs to the disk number, bytes 8 to 11 hold the two counts and 16
// to 19 the list's offset. Counts of 1 thus promise an entry that the empty list lacks.
test.each<[string, Zipped[] | Buffer]>([
  ['it is not a zip file', Buffer.from('PK')],
  ['it is split across files', Object.assign(zipOf([]), { 4: 1 })],
  ['it is too large', zipOf([]).fill(0xff, 16, 20)],
  ['its file list is damaged', zipOf([]).fill(Buffer.from([1, 0]), 8, 12)],
  ['it holds too many files', named('a', 'b', 'c', 'd', 'e')],
  ['it would unpack too large', [{ name: 'a', text: 'a'.repeat(1001) }]],
  ['a name would leave the project folder', named('a', '../x')],
  ['a name would leave the project folder', named('/x')],
  ['a name would leave the project folder', named('..\\x')],
  ['it holds a link or special file', [{ name: 'a', text: '/', says: { mode: 0o120777 } }]],
  ['two entries share a name', named('É', 'e\u0301')],
  ['two entries share a name', named('a/b', 'a')],
  ['a file is also used as a folder', named('a', 'a/b')],
  ["an entry's size is inconsistent", [{ name: 'a', text: 'a', stored: true, says: { size: 2 } }]],
  ['an entry is named two ways', [{ name: 'a', says: { name: 'b' } }]],
  ['an entry runs past the file list', [{ name: 'a', text: 'a', says: { packed: 99 } }]],
  ['two entries share bytes', [{ name: 'a', text: 'a', says: { packed: 9 } }, { name: 'b' }]],
])('%s: nothing is written (%#)', async (reason, zip) => {
  await expect(unpack(Array.isArray(zip) ? zipOf(zip) : zip)).rejects.toMatchObject({ reason });
  // `out` is missing as well, since the structure is checked before the folder is made.
  expect(await readdir(root)).toEqual(['a.zip']);
});

test.each([
  ['an entry is larger than it says', { size: 10 }],
  ['an entry is smaller than it says', { size: 999 }],
  ['an entry is damaged', { checksum: 1 }],
])('%s', async (reason, says) => {
  // Five million equal letters pack small and unpack in chunks far above the 10 bytes stated, so
  // the first is refused before it is written. The 999 stays below the limit of 1000, to get past
  // the check of the list.
  const text = 'a'.repeat(reason.includes('larger') ? 5_000_000 : 10);
  await expect(unpack(zipOf([{ name: 'a', text, says }]))).rejects.toMatchObject({ reason });
  expect((await stat(join(root, 'out/a')).catch(() => ({ size: 0 }))).size).toBeLessThanOrEqual(10);
});
