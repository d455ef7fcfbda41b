import { CODEC_REASON_HEADER, GIVEN_CODEC_HEADER, WANTED_CODEC_HEADER } from '@vantora/core/marks.ts';

export interface CodecProbe {
  /** Of the whole file; empty when it is not known. */
  kb: number | '';
  read: 'found' | 'empty' | 'no_file' | 'no_project' | 'failed';
  codec: string;
  /** Why a page may not play it, in the server's word. */
  why: string;
}

/** What the server knows of a file, for a page that cannot tell why it does not play. Reads one byte. */
export async function probeCodec(address: string): Promise<CodecProbe> {
  const headers = { range: 'bytes=0-0', [WANTED_CODEC_HEADER]: '1' };
  const answer = await fetch(address, { headers }).catch(() => undefined);
  if (!answer) return { kb: '', read: 'failed', codec: 'unknown', why: 'na' };
  void answer.body?.cancel();
  const size = sizeIn(answer);
  return {
    kb: size === undefined ? '' : Math.round(size / 1024),
    read: readOf(answer, size),
    codec: answer.headers.get(GIVEN_CODEC_HEADER) ?? 'unknown',
    why: answer.headers.get(CODEC_REASON_HEADER) ?? 'na',
  };
}

function sizeIn({ headers, status }: Response): number | undefined {
  const [, total] = /\/(\d+)$/.exec(headers.get('content-range') ?? '') ?? [];
  // Who answers the whole file says its length instead.
  const size = total ?? (status === 200 ? headers.get('content-length') : null);
  return size === null ? undefined : Number(size);
}

function readOf({ headers, ok, status }: Response, size: number | undefined): CodecProbe['read'] {
  if (status === 404) return headers.get('content-type')?.includes('json') ? 'no_project' : 'no_file';
  return size === 0 ? 'empty' : ok ? 'found' : 'failed';
}
