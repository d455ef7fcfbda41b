import type { Seconds } from '@vantora/studio-contracts/units.ts';
import {
  PAGE_GLOBALS,
  PREVIEW_PROXY_BOX_PARAM,
  PREVIEW_PROXY_LIGHT_PARAM,
  PREVIEW_PROXY_PARAM,
  type MediaSourceFacts,
} from '../marks.ts';
import { SLOW_SEEK } from './lentFrames.ts';
import { createOverlay } from './looks/overlay.ts';
import { projectPath } from './previewCopies.ts';
import { realTime } from './realTime.ts';

interface Parts {
  page: Window;
  /** Already plays a copy, since the browser cannot play the file. */
  isCopied: (element: HTMLVideoElement) => boolean;
  /** Screen pixels to one of the page. */
  scale: () => number;
  /** The film's. */
  time: () => Seconds;
  /** Resolves when the video shows the picture of the present moment. */
  settle: () => Promise<void>;
}

/** So many slow seeks in a row are no accident. */
const SLOW_SEEKS = 4;
const LONGEST_SWAP = 3_000;

/**
 * Footage whose key frames lie far apart is slow to search through, and large footage slow to play. Where that is felt, or
 * a lower quality is wanted, the server makes a copy with many key frames in the size that is shown. The film goes on with
 * the file itself until the copy is there.
 */
export function createLighterCopies({ page, isCopied, scale, settle, time }: Parts) {
  const told = page as unknown as { [PAGE_GLOBALS.sourceFacts]?: Record<string, MediaSourceFacts> };
  const slow = new WeakMap<HTMLVideoElement, number>();
  const originals = new Map<HTMLVideoElement, string>();
  const wished = new Set<HTMLVideoElement>();
  const swappedAt: Seconds[] = [];
  let isLight = false;
  let isWorking = false;
  let isStopped = false;

  const copyOf = (element: HTMLVideoElement) => {
    const address = new URL(originals.get(element) ?? element.src, page.document.baseURI);
    const [width, height] = [element.clientWidth, element.clientHeight].map((size) => Math.round(size * scale()));
    address.searchParams.set(PREVIEW_PROXY_PARAM, 'auto');
    address.searchParams.set(PREVIEW_PROXY_BOX_PARAM, `${width}x${height}`);
    if (isLight) address.searchParams.set(PREVIEW_PROXY_LIGHT_PARAM, '1');
    return address.href;
  };

  /** The old picture stays in front until the new one is there. */
  const swap = async (element: HTMLVideoElement, address: string) => {
    const cover = createOverlay(element);
    const { videoWidth, videoHeight } = element;
    if (element.readyState >= 2) {
      cover.follow(() => ({ width: videoWidth, height: videoHeight }));
      cover.canvas.getContext('2d')!.drawImage(element, 0, 0);
    }
    const loaded = new Promise<void>((resolve) => {
      for (const name of ['loadeddata', 'error']) element.addEventListener(name, () => resolve(), { once: true });
      realTime.setTimeout(resolve, LONGEST_SWAP);
    });
    element.src = address;
    await loaded;
    await settle();
    cover.remove();
  };

  /** One at a time: a request that waits for its copy holds one of the few ways to the server. */
  const work = async () => {
    if (isWorking) return;
    isWorking = true;
    for (const element of wished) {
      wished.delete(element);
      if (isStopped || !element.isConnected) continue;
      const address = copyOf(element);
      if (element.src === address || !(await canPlay(element, address))) continue;
      if (!originals.has(element)) originals.set(element, element.src);
      await swap(element, address);
      swappedAt.push(time());
    }
    isWorking = false;
  };
  const wish = (element: HTMLVideoElement) => {
    const path = projectPath(element.getAttribute('src') ?? '');
    if (isCopied(element) || told[PAGE_GLOBALS.sourceFacts]?.[path] === undefined) return;
    wished.add(element);
    void work();
  };

  return {
    swappedAt,
    /** How long a standing video took to show another picture. */
    noteSeek(element: HTMLVideoElement, milliseconds: number) {
      const count = milliseconds > SLOW_SEEK ? (slow.get(element) ?? 0) + 1 : 0;
      slow.set(element, count);
      if (count === SLOW_SEEKS && !originals.has(element)) wish(element);
    },
    setLight(light: boolean) {
      if (light === isLight) return;
      isLight = light;
      for (const element of page.document.querySelectorAll('video')) {
        if (light) wish(element);
        else if (originals.has(element)) {
          void swap(element, originals.get(element)!);
          originals.delete(element);
        }
      }
    },
    stop() {
      isStopped = true;
    },
  };
}

function canPlay(like: HTMLVideoElement, address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const tried = document.createElement('video');
    const end = (can: boolean) => {
      tried.removeAttribute('src');
      tried.load();
      resolve(can);
    };
    tried.addEventListener('loadedmetadata', () => end(true), { once: true });
    tried.addEventListener('error', () => end(false), { once: true });
    Object.assign(tried, { crossOrigin: like.crossOrigin, preload: 'metadata', muted: true, src: address });
  });
}
