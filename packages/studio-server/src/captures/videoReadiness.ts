import { PAGE_GLOBALS, PREVIEW_PROXY_PARAM } from '@vantora/core/marks.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';

/** Tells of the first video on the screen that has no picture. */
export interface UnreadyVideos {
  count: number;
  source: string;
  type: string;
  ready: number;
  network: number;
}

const sources = ['blob', 'data', 'remote', 'copy', 'asset', 'none'];
const types = ['mp4', 'm4v', 'mov', 'webm', 'mkv'];

/** A video on the screen has no picture to show: its file, or the copy that can be played, is not there yet. */
export class VideoNotReady extends Error {
  override name = 'VideoNotReady';

  /** The page wrote the report: only known words of it are kept. */
  constructor({ count, source, type, ready, network }: UnreadyVideos) {
    super('a visible video had no frame at the capture moment');
    markFailure(this, {
      ...(Number.isSafeInteger(count) && { videos: count }),
      ...(sources.includes(source) && { video_source: source }),
      video_type: types.includes(type) ? type : 'other',
      ready_state: ready === 1 ? 'metadata' : 'nothing',
      network_state: network === 2 ? 'loading' : 'idle',
    });
  }
}

/** A script for a film's page: waits a little for videos without a picture, then answers 0 or `UnreadyVideos`. */
export const videoReadinessProbe = (longestMs: number) => `(async () => {
  const unready = () => [...document.querySelectorAll('video')].filter((video) => {
    if (video.readyState >= 2 || video.error || video.networkState === 3) return false;
    const { left, top, right, bottom } = video.getBoundingClientRect();
    return right > 0 && bottom > 0 && left < innerWidth && top < innerHeight && right > left && bottom > top &&
      video.checkVisibility({ opacityProperty: true, visibilityProperty: true });
  });
  const settled = (video) => new Promise((go) => {
    for (const name of ['loadeddata', 'canplay', 'seeked', 'error', 'emptied']) video.addEventListener(name, go, { once: true });
  });
  await Promise.race([Promise.all(unready().map(settled)), new Promise((go) => ${PAGE_GLOBALS.runtime}.setTimeout(go, ${Number(longestMs)}))]);
  const videos = unready();
  if (!videos.length) return 0;
  const [{ currentSrc, src, readyState: ready, networkState: network }] = videos;
  const address = URL.parse(currentSrc || src);
  const scheme = address?.protocol.slice(0, -1);
  const source = !address ? 'none' : scheme === 'blob' || scheme === 'data' ? scheme
    : address.host !== location.host ? 'remote' : address.searchParams.has('${PREVIEW_PROXY_PARAM}') ? 'copy' : 'asset';
  const type = source === 'data' ? '' : (/\\.([^./]+)$/.exec(address?.pathname ?? '')?.[1] ?? '').toLowerCase();
  return { count: videos.length, source, type, ready, network };
})()`;
