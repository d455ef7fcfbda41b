/*
 * Streams contents into a temporary folder and files each under its SHA-256, once its size and
 * digest have proved right. An upload and a joining of earlier parts take the same way through the
 * inner keep, so both are checked alike. The map of sizes is the index: a content enters it after
 * its file has its final name.
 */
import { createHash, randomUUID } from 'node:crypto';
import { createReadStream, createWriteStream, mkdtempSync, rmSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';

/** Contents by their digest, on disk: a test may send more than memory holds. */
export function createBlobStore() {
  const sizes = new Map<string, number>();
  let folder: string | undefined;

  function at(name: string): string {
    if (!folder) {
      folder = mkdtempSync(join(tmpdir(), 'vantora-blobs-'));
      // An exit handler can't wait for anything, hence the synchronous removal.
      process.once('exit', () => rmSync(folder!, { recursive: true, force: true }));
    }
    return join(folder, name);
  }

  /** Keeps a content only when it is the expected one, and came whole. */
  async function keep(pieces: Readable, expected: { sha256: string; size: number }): Promise<boolean> {
    // A random name keeps two uploads of the same content from writing into one file.
    const arriving = at(randomUUID());
    const hash = createHash('sha256');
    let size = 0;
    const counted = async function* () {
      for await (const piece of pieces) {
        hash.update(piece as Buffer);
        size += (piece as Buffer).length;
        yield piece as Buffer;
      }
    };
    try {
      const isWhole = await pipeline(counted, createWriteStream(arriving)).then(
        () => true,
        () => false, // who sends it has gone
      );
      if (!isWhole || size !== expected.size || hash.digest('hex') !== expected.sha256) return false;
      await rename(arriving, at(expected.sha256));
      sizes.set(expected.sha256, size);
      return true;
    } finally {
      // After a successful rename nothing is left under this name, which force lets pass.
      await rm(arriving, { force: true });
    }
  }

  const open = (sha256: string) => createReadStream(at(sha256));
  return {
    has: (sha256: string) => sizes.has(sha256),
    sizeOf: (sha256: string) => sizes.get(sha256),
    open,
    keep: (body: ReadableStream | null, expected: { sha256: string; size: number }) =>
      keep(body ? Readable.fromWeb(body) : Readable.from([]), expected),
    /** One content of several that are here. */
    join: (parts: string[], expected: { sha256: string; size: number }) =>
      keep(
        Readable.from(
          (async function* () {
            // A part opens only when the one before it is read out. If one can't be read, the
            // pipeline fails and keep answers false.
            for (const part of parts) yield* open(part) as AsyncIterable<Buffer>;
          })(),
        ),
        expected,
      ),
  };
}
