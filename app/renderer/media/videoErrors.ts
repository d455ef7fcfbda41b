import { PREVIEW_PROXY_PARAM } from '@vantora/core/marks.ts';
import { track } from '../frame/reports.ts';
import { probeCodec } from './codecProbe.ts';

/** By the codes of a media element, from 1. */
const codes = ['aborted', 'network', 'decode', 'unsupported'];
/** Milliseconds after which a file that is being written has grown. */
const GROWING = 1_000;
/** Milliseconds for which a page has just been opened. */
const EARLY = 10_000;

const reported = new WeakSet<HTMLVideoElement>();

/** Whether the app has a say about a file: it has none about one that only this page holds. */
export function isServed(address: string): boolean {
  const { origin, pathname } = new URL(address, location.href);
  return origin === location.origin && /^\/(?:api\/projects|library)\//.test(pathname);
}

/** Why a video did not play, once for each element: no name and no path is in it. */
export async function reportVideoError(video: HTMLVideoElement): Promise<void> {
  const address = video.currentSrc || video.src;
  if (reported.has(video) || !address) return;
  reported.add(video);
  const code = codes[(video.error?.code ?? codes.length) - 1] ?? 'unsupported';
  const since = performance.now() < EARLY ? 'early' : 'later';
  const first = await probeCodec(address);
  let later = first;
  if (first.read !== 'no_file') {
    await new Promise((settle) => setTimeout(settle, GROWING));
    later = await probeCodec(address);
  }
  if (!video.isConnected) return;
  const { pathname, searchParams } = new URL(address, location.href);
  const ending = /\.(mp4|mov|m4v|webm)$/i.exec(pathname)?.[1]?.toLowerCase() ?? 'other';
  const copy = searchParams.get(PREVIEW_PROXY_PARAM) ?? 'original';
  const file = [isServed(address) ? 'preview' : 'file', ending, copy, first.read, since];
  // No card tells its age, or how often its file was written.
  const values = [code, first.kb, later.kb, ...file, 'na', first.codec, first.why, '', ''];
  track(`video_card_error:${values.join(':')}`);
}
