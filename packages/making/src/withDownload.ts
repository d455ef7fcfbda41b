import { request } from '@vantora/system/http/request.ts';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type AskFrom, DownloadFailure, resumableDownload } from './resumableDownload.ts';

export interface DownloadParts {
  /** Where the service itself answers; files elsewhere come over https alone. */
  serviceAddress: () => Promise<string | undefined>;
  signal: AbortSignal;
}

interface Downloaded {
  file: string;
  name: string;
  bytes: number;
  sha: string;
}

const mostBytes = 4 * 1024 ** 3;

/** An address that an answer of the service names: its own, or one that nobody on the way can read. */
export function trustedLink(link: unknown, service: string | undefined): URL | undefined {
  const address = typeof link === 'string' && URL.canParse(link) ? new URL(link) : undefined;
  const isOwn = service !== undefined && address?.origin === new URL(service).origin;
  return isOwn || address?.protocol === 'https:' ? address : undefined;
}

/** Downloads what an answer of the service names; the file is gone once `use` has settled. */
export async function withDownload<Result>(
  link: unknown,
  nameOf: (address: URL) => string,
  { serviceAddress, signal }: DownloadParts,
  use: (downloaded: Downloaded) => Promise<Result>,
): Promise<Result> {
  const address = trustedLink(link, await serviceAddress());
  if (!address) throw new DownloadFailure('network', 'Zentrik gave no address for its file.');
  const ask: AskFrom = (from) =>
    request(address, { headers: from ? { range: `bytes=${from}-` } : {}, redirect: 'error', signal });
  return withAnswers(ask, nameOf(address), signal, use);
}

/** The same for whoever asks in a way of their own. */
export async function withAnswers<Result>(
  ask: AskFrom,
  name: string,
  signal: AbortSignal,
  use: (downloaded: Downloaded) => Promise<Result>,
): Promise<Result> {
  const folder = await mkdtemp(join(tmpdir(), 'vna-zentrik-file-'));
  try {
    const file = join(folder, name);
    return await use({ file, name, ...(await resumableDownload(ask, file, { maxBytes: mostBytes, signal })) });
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
