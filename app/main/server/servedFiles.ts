import { constants } from 'node:fs';
import { open, type FileHandle } from 'node:fs/promises';
import { extname, resolve, sep } from 'node:path';
import { mimeTypes } from './mimeTypes.data.ts';
import { rangedResponse } from './rangedResponse.ts';

const chunkBytes = 64 * 1024;

export function mimeTypeOf(path: string): string {
  return mimeTypes[extname(path).toLowerCase()] ?? 'application/octet-stream';
}

interface OpenFile {
  path: string;
  /** Ends the answer that streams it, and closes the file. */
  close: () => Promise<void>;
}

/** Folders compare as the file system does: without regard to case on Windows. */
const comparable = (path: string) => (process.platform === 'win32' ? resolve(path).toLowerCase() : resolve(path));

/** Streams files, and knows which are open, so that a project's folder can move. */
export function createServedFiles() {
  const openFiles = new Set<OpenFile>();

  function stream(handle: FileHandle, path: string, first: number, last: number): ReadableStream<Uint8Array> {
    let at = first;
    let ended: Promise<void> | undefined;
    const end = () => {
      openFiles.delete(file);
      return (ended ??= handle.close());
    };
    let fail: (reason: Error) => void = () => undefined;
    const file: OpenFile = {
      path: comparable(path),
      close: () => {
        fail(new Error('The file was closed.'));
        return end();
      },
    };
    openFiles.add(file);
    return new ReadableStream(
      {
        start(controller) {
          fail = (reason) => controller.error(reason);
        },
        async pull(controller) {
          try {
            const wanted = Math.min(chunkBytes, last - at + 1);
            const { bytesRead, buffer } =
              wanted > 0 ? await handle.read(new Uint8Array(wanted), 0, wanted, at) : { bytesRead: 0, buffer: new Uint8Array() };
            if (ended) return;
            at += bytesRead;
            if (bytesRead > 0) controller.enqueue(buffer.subarray(0, bytesRead));
            if (bytesRead === 0 || at > last) {
              await end();
              controller.close();
            }
          } catch (failure) {
            if (ended) return; // a read that came back after the client had left
            await end();
            throw failure;
          }
        },
        cancel: end,
      },
      { highWaterMark: 1 },
    );
  }

  return {
    /** Nothing when no plain file is there. Honours the request's range; `HEAD` opens no stream. */
    async serve(request: Request, path: string, headers: Record<string, string> = {}): Promise<Response | undefined> {
      // Without `O_NONBLOCK` a named pipe in a project would hold a thread for ever.
      const handle = await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0)).catch((failure: NodeJS.ErrnoException) => {
        if (['ENOENT', 'ENOTDIR', 'EISDIR', 'ELOOP', 'ENAMETOOLONG', 'ENXIO'].includes(failure.code ?? '')) return undefined;
        throw failure;
      });
      if (!handle) return undefined;
      let streaming = false;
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
          streaming = true;
          return stream(handle, path, span?.first ?? 0, span?.last ?? facts.size - 1);
        });
      } finally {
        if (!streaming) await handle.close();
      }
    },

    /** Ends every answer that reads a file inside the folder; afterwards the folder may move. */
    async closeInside(folder: string): Promise<void> {
      const inside = comparable(folder) + sep;
      await Promise.all([...openFiles].filter((file) => file.path.startsWith(inside)).map((file) => file.close()));
    },
  };
}

export type ServedFiles = ReturnType<typeof createServedFiles>;
