/*
 * Runs downloads, uploads and digests against a real file and a small HTTP server on this
 * computer. The path of a request decides how the server behaves: for a GET it names a kind of
 * answer, for a PUT it is the status to answer with. Bodies that were uploaded whole gather in one
 * list, which the tests empty again. The tests share the folder and the film in it, and the last
 * one changes that film, so it has to stay last.
 */
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import {
  appendFileSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { getBlob } from './getBlob.ts';
import { fileMatches, partDigests } from './partDigests.ts';
import { putRange } from './putRange.ts';

const folder = mkdtempSync(join(tmpdir(), 'transfers-'));
/**
 * A million ASCII characters, so its length is also its size in bytes.
 */
const text = 'abcdefghij'.repeat(100_000);
const file = join(folder, 'film.mp4');
const { signal } = new AbortController();
const arrived: string[] = [];
const server = createServer((asked, answer) => {
  const path = asked.url!.slice(1);
  if (asked.method === 'PUT') {
    const pieces: Buffer[] = [];
    asked.on('data', (piece: Buffer) => pieces.push(piece));
    // Runs only for a body that came to its proper end; an upload that is broken off leaves
    // nothing in the list.
    asked.on('end', () => {
      arrived.push(String(Buffer.concat(pieces)));
      answer.writeHead(Number(path)).end();
    });
  } else if (path === 'cut')
    answer.writeHead(200, { 'content-length': text.length }).write(text.slice(9), () => asked.socket.destroy());
  else if (path === 'endless') {
    // Writes until the other side hangs up. Going through setImmediate lets the client, which
    // lives in the same process, take its turn.
    const more = () => {
      answer.write(text);
      if (!answer.destroyed) setImmediate(more);
    };
    more();
  } else if (path === 'moved') answer.writeHead(302, { location: '/whole' }).end();
  else if (path === 'late') answer.writeHead(403).end();
  else answer.end(path === 'other' ? text.toUpperCase() : text);
});
/**
 * The port is known only once the server listens, so this can be called inside tests but not in
 * their tables.
 */
const at = (path: string | number) => `http://127.0.0.1:${(server.address() as AddressInfo).port}/${path}`;

beforeAll(async () => {
  writeFileSync(file, text);
  await new Promise<void>((settle) => server.listen(0, '127.0.0.1', settle));
});
afterAll(() => {
  server.close();
  // Closing the server alone would wait for connections that are still in use.
  server.closeAllConnections();
  rmSync(folder, { recursive: true });
});

// "endless" is corrupt and not transient because reading stops by itself once more than the
// expected million bytes have come. "moved" fails since redirects are refused, although its target
// would have the right content.
test.each([
  { path: 'whole', kind: undefined },
  { path: 'cut', kind: 'transient' },
  { path: 'other', kind: 'corrupt' },
  { path: 'endless', kind: 'corrupt' },
  { path: 'moved', kind: 'transient' },
  { path: 'late', kind: 'expired' },
])('what comes as "$path" is $kind, and no part of it stays', async ({ path, kind }) => {
  const target = join(folder, 'blob');
  const expected = { sha256: contentHash(text), size: text.length, signal, onBytes: () => {} };
  const failed = await getBlob(at(path), target, expected).then(
    () => undefined,
    (failure: unknown) => failure,
  );
  expect(failed).toEqual(kind && expect.objectContaining({ kind }));
  // Compares the whole folder, so a leftover partial file would show as well.
  expect([existsSync(target), readdirSync(folder)]).toEqual([!kind, kind ? ['film.mp4'] : ['blob', 'film.mp4']]);
  rmSync(target, { force: true });
});

test.each([
  { status: 200, kind: undefined },
  { status: 412, kind: 'exists' },
  { status: 403, kind: 'expired' },
  { status: 503, kind: 'transient' },
  { status: 400, kind: 'refused' },
])('an upload that is answered with $status: $kind', async ({ status, kind }) => {
  // 600,000 bytes from offset 5, which go out in three pieces: twice 262,144 and then 75,712. A
  // start other than zero shows that the offset is kept.
  const part = text.slice(5, 600_005);
  const range = { file, path: 'film.mp4', start: 5, length: part.length, sha256: contentHash(part) };
  let sent = 0;
  const sending = putRange({ url: at(status), headers: {}, signal, onBytes: (bytes) => (sent += bytes), ...range });
  expect(
    await sending.then(
      () => undefined,
      (failure: unknown) => failure,
    ),
  ).toEqual(kind && expect.objectContaining({ kind, status }));
  // The server answers after the whole body has come, so even a refused upload counts all its
  // bytes. Taking the entry out matters: a later test compares the complete list.
  expect([sent, arrived.pop() === part]).toEqual([part.length, true]);
});

test('a file that has changed since it was captured never arrives', async () => {
  const range = { url: at(200), headers: {}, path: 'film.mp4', start: 0, signal, onBytes: () => {} };
  // The digest of nothing fits neither case. For the film that shows at the last piece, which is
  // held back; the missing file fails on opening.
  for (const { name, length, kind } of [
    { name: 'film.mp4', length: text.length, kind: 'changed' },
    { name: 'gone.mp4', length: 1, kind: 'unreadable' },
  ])
    await expect(
      putRange({ ...range, file: join(folder, name), length, sha256: contentHash('') }),
    ).rejects.toMatchObject({ kind });
  // Here the same digest is right, and an empty body is sent.
  await putRange({ ...range, file, length: 0, sha256: contentHash('') });
  expect(arrived.splice(0)).toEqual(['']);
});

test('a file is known by its parts, and no link stands for it', async () => {
  // Parts of 400,000, 400,000 and 200,000 bytes.
  const digests = await partDigests(file, text.length, 400_000, signal);
  const parts = [0, 1, 2].map((part) => contentHash(text.slice(part * 400_000, (part + 1) * 400_000)));
  expect(digests).toEqual({ parts, whole: contentHash(text), complete: true });
  symlinkSync(file, join(folder, 'link'));
  // With a part size links are followed; the check of a whole file below refuses them.
  expect((await partDigests(join(folder, 'link'), text.length, 400_000, signal)).whole).toBe(contentHash(text));
  const matches = (name: string) => fileMatches(join(folder, name), contentHash(text), text.length, signal);
  expect([await matches('film.mp4'), await matches('link'), await matches('gone')]).toEqual([true, false, false]);
  // One byte more than was captured: the parts are still digested, but marked as incomplete, and
  // the whole no longer matches.
  appendFileSync(file, 'k');
  expect([(await partDigests(file, text.length, 400_000, signal)).complete, await matches('film.mp4')]).toEqual([
    false,
    false,
  ]);
  writeFileSync(file, '');
  expect(await partDigests(file, 0, 400_000, signal)).toEqual({
    parts: [contentHash('')],
    whole: contentHash(''),
    complete: true,
  });
  expect(readFileSync(file, 'utf8')).toBe('');
});
