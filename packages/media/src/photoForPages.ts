import { openWorker } from '@vantora/system/process/workerThread.ts';
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { nameWithEnding } from './conversion.ts';
import type { PhotoAnswer, PhotoRequest } from './photo.worker.ts';

const heifBrands = new Set(['heic', 'heix', 'heim', 'heis', 'hevc', 'hevx', 'mif1', 'msf1']);

/** Looks into the file: telephones and chat programs name such photographs ".jpg" too. */
async function isHeif(file: string): Promise<boolean> {
  const opened = await open(file);
  try {
    const { buffer } = await opened.read(Buffer.alloc(64), 0, 64, 0);
    const brand = buffer.toString('latin1', 8, 12);
    // AVIF may come under a general brand; pages show it.
    return buffer.toString('latin1', 4, 8) === 'ftyp' && heifBrands.has(brand) && !buffer.includes('avif');
  } finally {
    await opened.close();
  }
}

/**
 * A JPEG of a photograph that no page can show, made in `folder`; nothing where pages show it as it is. Decoding takes
 * a second and much memory, so it has a thread of its own.
 */
export async function photoForPages(file: string, folder: string, signal?: AbortSignal): Promise<string | undefined> {
  const heif = await isHeif(file);
  if (!heif && !/\.tiff?$/i.test(file)) return undefined;
  const output = join(folder, nameWithEnding(file, '.jpg'));
  const request: PhotoRequest = { file, output, isHeif: heif };
  const worker = openWorker(import.meta.url, 'photo', { data: request });
  const stop = () => void worker.terminate();
  signal?.addEventListener('abort', stop);
  try {
    const answer = await new Promise<PhotoAnswer>((settle, fail) => {
      worker.on('message', settle);
      worker.on('error', fail);
      worker.on('exit', () => fail(new Error('The thread for photographs ended.')));
    });
    if (answer.message !== undefined) throw new Error(answer.message);
    return output;
  } catch (failure) {
    signal?.throwIfAborted();
    throw failure;
  } finally {
    signal?.removeEventListener('abort', stop);
    stop();
  }
}
