import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { openInside } from '@vantora/system/files/insideProject.ts';
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { constants } from 'node:fs';
import { open, type FileHandle } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';
import { mimeTypes } from './mimeTypes.data.ts';
import { rangedResponse } from './rangedResponse.ts';

const chunkBytes = 64 * 1024;
const missing = new Set(['ENOENT', 'ENOTDIR', 'EISDIR', 'ELOOP', 'ENAMETOOLONG', 'ENXIO']);

export function mimeTypeOf(path: string): string {
  return mimeTypes[extname(path).toLowerCase()] ?? 'application/octet-stream';
}

/** Folders compare as the file system does: without regard to case on Windows. */
const comparable = (path: string) => (process.platform === 'win32' ? resolve(path).toLowerCase() : resolve(path));

/** Reads only what is asked, as fast as the client takes it. `close` runs once, however the reading ends. */
function streamFile(handle: FileHandle, first: number, last: number, close: () => Promise<void>) {
  let at = first;
  let closing: Promise<void> | undefined;
  let controller!: ReadableStreamDefaultController<Uint8Array>;
  const end = () => (closing ??= close());
  const stream = new ReadableStream<Uint8Array>(
    {
      start(given) {
        controller = given;
      },
      async pull() {
        try {
          const wanted = Math.min(chunkBytes, last - at + 1);
          const { bytesRead, buffer } = await handle.read(new Uint8Array(wanted), 0, wanted, at);
          if (closing) return;
          at += bytesRead;
          if (bytesRead > 0) controller.enqueue(buffer.subarray(0, bytesRead));
          if (bytesRead > 0 && at <= last) return;
          await end();
          controller.close();
        } catch (failure) {
          if (closing) return; // a read that came back after the client had left
          await end();
          throw failure;
        }
      },
      cancel: end,
    },
    { highWaterMark: 1 },
  );
  const interrupt = () => {
    if (!closing) controller.error(new Error('The file was closed.'));
    return end();
  };
  return { stream, interrupt };
}

/** Streams files from disk, and knows which are open, so that a project's folder can move. */
export function createServedFiles() {
  const streaming = new Set<{ path: string; close: () => Promise<void> }>();

  /** `close` is left to the caller when the answer has no body to stream. */
  async function answer(
    request: Request,
    handle: FileHandle,
    path: string,
    headers: Record<string, string>,
    close: () => Promise<void>,
  ) {
    let streams = false;
    try {
      const facts = await handle.stat();
      if (!facts.isFile()) return undefined;
      const all = {
        'content-type': mimeTypeOf(path),
        'x-content-type-options': 'nosniff',
        'content-security-policy': 'sandbox',
        ...headers,
      };
      return rangedResponse(request.headers.get('range'), facts.size, all, (span) => {
        if (request.method === 'HEAD' || facts.size === 0) return null;
        streams = true;
        const { stream, interrupt } = streamFile(handle, span?.first ?? 0, span?.last ?? facts.size - 1, async () => {
          streaming.delete(file);
          await close();
        });
        const file = { path: comparable(path), close: interrupt };
        streaming.add(file);
        return stream;
      });
    } finally {
      if (!streams) await close();
    }
  }

  return {
    /** Nothing when no plain file is there. Honours the request's range; `HEAD` opens no stream. */
    async serveFileWithRange(
      request: Request,
      path: string,
      headers: Record<string, string> = {},
    ): Promise<Response | undefined> {
      try {
        // Without `O_NONBLOCK` a named pipe in a project would hold a thread for ever.
        const handle = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
        return await answer(request, handle, path, headers, () => handle.close());
      } catch (failure) {
        if (missing.has(codeOf(failure) ?? '')) return undefined;
        throw failure;
      }
    },

    /** The same for a path that a stranger names: never outside the project, also not by a link. */
    async serveProjectFile(request: Request, project: string, path: string, headers: Record<string, string> = {}) {
      const handle = await openInside(project, path).catch((failure: unknown) => {
        if (failure instanceof Refusal) noteError(failure, 'servedFiles');
        return undefined;
      });
      return handle && answer(request, handle, join(project, path), headers, () => handle.close());
    },

    /** From a file that stays open for further requests. */
    serveOpen: (request: Request, handle: FileHandle, path: string, headers: Record<string, string>) =>
      answer(request, handle, path, headers, async () => undefined),

    /** Ends every answer that reads a file inside the folder; afterwards the folder may move. */
    async closeServedFiles(folder: string): Promise<void> {
      const inside = comparable(folder) + sep;
      await Promise.all([...streaming].filter((file) => file.path.startsWith(inside)).map((file) => file.close()));
    },
  };
}

export type ServedFiles = ReturnType<typeof createServedFiles>;
