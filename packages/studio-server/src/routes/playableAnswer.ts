import {
  CODEC_REASON_HEADER,
  GIVEN_CODEC_HEADER,
  PREVIEW_PROXY_BOX_PARAM,
  PREVIEW_PROXY_LIGHT_PARAM,
  PREVIEW_PROXY_PARAM,
  PREVIEW_PROXY_PRIORITY_HEADER,
  PREVIEW_PROXY_PROGRESS_HEADER,
  PREVIEW_PROXY_RETRY_PARAM,
  PREVIEW_PROXY_STILL_PARAM,
  WANTED_CODEC_HEADER,
} from '@vantora/core/marks.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { copyBox } from '../media/copyBox.ts';
import type { CopyVariant } from '../media/encodeCopy.ts';
import { whyConverted, type ProjectMediaFacts } from '../media/mediaFacts.ts';
import { ProxyCapacityError, type PlayableCopies } from '../media/playableCopies.ts';

export interface PlayableParts {
  copies: Pick<PlayableCopies, 'begin' | 'copyOf' | 'stillOf'>;
  media: Pick<ProjectMediaFacts, 'factsOf'>;
  onError: (failure: unknown) => void;
}

/** `auto`: as the film needs it. */
const knownCopies = new Set<string | null>(['auto', 'h264', 'vp8']);

const later = (words: string, status: number, headers: Record<string, string> = {}) =>
  new Response(words, { status, headers: { 'cache-control': 'no-store', ...headers } });

/**
 * The copy or the still of a film that a request asks for, or the answer that says why not yet. A video element can only
 * wait; who names the progress header, and with `waits` false everybody, is told to come back.
 */
export async function playablePath(
  { copies, media, onError }: PlayableParts,
  request: Request,
  { folder, path, waits = true }: { folder: Folder; path: ProjectPath; waits?: boolean },
): Promise<ProjectPath | Response> {
  const query = new URL(request.url).searchParams;
  const asked = query.get(PREVIEW_PROXY_PARAM);
  const video = knownCopies.has(asked) ? (await media.factsOf(folder, path))?.video : undefined;
  if (!video) return new Response('not found', { status: 404 });
  const { headers, signal } = request;
  const size = query.get(PREVIEW_PROXY_BOX_PARAM);
  const box = copyBox(size ?? undefined, query.has(PREVIEW_PROXY_LIGHT_PARAM));
  // Left to us, H.264 comes first where nothing shows through; not every FFmpeg can write it.
  const [variant, instead]: [CopyVariant, CopyVariant?] =
    asked === 'h264' || asked === 'vp8' ? [asked] : video.hasAlpha ? ['vp8'] : ['h264', 'vp8'];
  // Who names a size shows the file itself meanwhile.
  const priority = headers.has(PREVIEW_PROXY_PRIORITY_HEADER) || (waits && size === null);
  const options = { box, priority, again: query.has(PREVIEW_PROXY_RETRY_PARAM) };
  try {
    const at = query.get(PREVIEW_PROXY_STILL_PARAM);
    if (at !== null) return await copies.stillOf(folder, path, Number(at) || 0, box, signal);
    const isWaitedFor = waits && !headers.has(PREVIEW_PROXY_PROGRESS_HEADER);
    const copyAs = (kind: CopyVariant) =>
      isWaitedFor ? copies.copyOf(folder, path, kind, signal, options) : copies.begin(folder, path, kind, options);
    const copy = await copyAs(variant).catch((failure: unknown) => {
      if (!instead || signal.aborted || failure instanceof ProxyCapacityError) throw failure;
      return copyAs(instead);
    });
    if (typeof copy === 'string') return copy;
    const progress = `${copy.doneSeconds.toFixed(1)}/${copy.totalSeconds.toFixed(1)}`;
    return later('copy on its way', 202, { 'retry-after': '2', [PREVIEW_PROXY_PROGRESS_HEADER]: progress });
  } catch (failure) {
    if (failure instanceof ProxyCapacityError) return later(failure.message, 503, { 'retry-after': '5' });
    if (!signal.aborted) onError(failure);
    return later('proxy transcode failed', 502);
  }
}

/** For a page that could not play a file and asks what it was. */
export async function codecHeaders(
  media: PlayableParts['media'],
  request: Request,
  folder: Folder,
  path: ProjectPath,
): Promise<Record<string, string>> {
  if (!request.headers.has(WANTED_CODEC_HEADER)) return {};
  const facts = await media.factsOf(folder, path);
  return {
    [GIVEN_CODEC_HEADER]: facts?.video?.codec || facts?.audio?.codec || 'unknown',
    [CODEC_REASON_HEADER]: facts ? (whyConverted(facts)?.why ?? 'na') : 'unreadable',
    'cache-control': 'no-store',
  };
}
