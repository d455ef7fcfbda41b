import { bodyOf, request } from '@vantora/system/http/request.ts';
import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';

/** `code`: "network", "timeout", "too-large" or "http_403". */
export class DownloadFailure extends Error {
  override name = 'DownloadFailure';
  code: string;

  constructor(code: string, message: string, cause?: unknown) {
    super(message, { cause });
    this.code = code;
  }
}

const mostResumes = 20;

/** Writes an address to a new file. A body that breaks off goes on where it ended, as long as each try brings some more. */
export async function resumableDownload(
  address: string,
  file: string,
  { maxBytes, signal }: { maxBytes: number; signal: AbortSignal },
): Promise<{ bytes: number; sha: string }> {
  const place = await open(file, 'wx');
  let bytes = 0;
  let hash = createHash('sha256');

  async function attempt(): Promise<void> {
    const headers = bytes ? { range: `bytes=${bytes}-` } : {};
    const response = await request(address, { headers, redirect: 'error', signal });
    if (!response.ok || !response.body) {
      await response.body?.cancel();
      throw new DownloadFailure(`http_${response.status}`, `Zentrik’s file answered ${response.status}.`);
    }
    if (bytes && response.status !== 206) {
      await place.truncate();
      bytes = 0;
      hash = createHash('sha256');
    } else if (bytes && !response.headers.get('content-range')?.startsWith(`bytes ${bytes}-`)) {
      await response.body.cancel();
      throw new DownloadFailure('network', 'Zentrik’s file resumed at the wrong place.');
    }
    for await (const chunk of bodyOf(response, maxBytes - bytes, signal)) {
      await place.write(chunk, 0, chunk.length, bytes);
      hash.update(chunk);
      bytes += chunk.length;
    }
  }

  try {
    for (let tries = 1; ; tries++) {
      const before = bytes;
      try {
        await attempt();
        return { bytes, sha: hash.digest('hex') };
      } catch (failure) {
        signal.throwIfAborted();
        const { reason } = failure as { reason?: string };
        const isFinal = failure instanceof DownloadFailure || reason === 'too-large';
        if (!isFinal && bytes > before && tries < mostResumes) continue;
        if (failure instanceof DownloadFailure) throw failure;
        const code = reason === 'offline' || reason === undefined ? 'network' : reason;
        throw new DownloadFailure(code, (failure as Error).message, failure);
      }
    }
  } finally {
    await place.close();
  }
}
