import { bodyOf } from '@vantora/system/http/request.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';
import type { Response } from 'undici';

/** `code`: "network", "timeout", "too-large", "http_403", or "disk" when it came and could not be written. */
export class DownloadFailure extends Error {
  override name = 'DownloadFailure';
  code: string;

  constructor(code: string, message: string, cause?: unknown) {
    super(message, { cause });
    this.code = code;
  }
}

/** Asks for a file from this byte on, to its end or as much as is given at once. */
export type AskFrom = (from: number) => Promise<Response>;

const mostResumes = 20;
const rangeOf = (response: Response) => /^bytes (\d+)-\d+\/(\d+)$/.exec(response.headers.get('content-range') ?? '');

/** Who has turned a download away: a library's own server, or what guards it. */
function servedBy({ headers }: Pick<Response, 'headers'>) {
  const server = headers.get('server')?.toLowerCase() ?? '';
  const [, colo] = /-([A-Z]{3})$/.exec(headers.get('cf-ray') ?? '') ?? [];
  return {
    ...(/^[a-z\d._ /-]{1,40}$/.test(server) && { server }),
    ...(colo && { cf_colo: colo }),
    ...(headers.has('cf-mitigated') && { cf_mitigated: true }),
  };
}

/** Writes what is answered to a new file. What breaks off goes on where it ended, as long as each try brings some more. */
export async function resumableDownload(
  ask: AskFrom,
  file: string,
  { maxBytes, signal }: { maxBytes: number; signal: AbortSignal },
): Promise<{ bytes: number; sha: string }> {
  const place = await open(file, 'wx');
  let bytes = 0;
  let total: number | undefined;
  let hash = createHash('sha256');

  async function readOn(): Promise<void> {
    const response = await ask(bytes);
    if (!response.ok || !response.body) {
      await response.body?.cancel();
      const refused = new DownloadFailure(`http_${response.status}`, `Zentrik’s file answered ${response.status}.`);
      throw markFailure(refused, servedBy(response));
    }
    const range = response.status === 206 ? rangeOf(response) : null;
    if (response.status !== 206) {
      await place.truncate();
      [bytes, total, hash] = [0, undefined, createHash('sha256')];
    } else if (Number(range?.[1]) !== bytes || Number(range?.[2]) !== (total ?? Number(range?.[2]))) {
      await response.body.cancel();
      throw new DownloadFailure('network', 'Zentrik’s file resumed at the wrong place.');
    } else total = Number(range![2]);
    for await (const chunk of bodyOf(response, maxBytes - bytes, signal)) {
      await place.write(chunk, 0, chunk.length, bytes).catch((failure: Error) => {
        throw new DownloadFailure('disk', failure.message, failure);
      });
      hash.update(chunk);
      bytes += chunk.length;
    }
  }

  try {
    for (let tries = 1; ; tries++) {
      const before = bytes;
      try {
        do await readOn();
        while (total !== undefined && bytes < total);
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
