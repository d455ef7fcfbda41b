import { CAPTURE_MODE, PAGE_MODE_META } from '../marks.ts';
import { realTime } from './realTime.ts';

/** How long a film that is opened waits for a file. Milliseconds. */
export const ASSETS_MS = 8_000;

export const isCapture = (page: Document): boolean =>
  page.querySelector(`meta[name="${PAGE_MODE_META}"]`)?.getAttribute('content') === CAPTURE_MODE;

/**
 * Resolves when a file that is asked for now has been waited for long enough: a server that never answers must not keep the
 * film from playing. A render waits on, since nobody would see what its film lacks.
 */
export const tooLate = (page: Document): Promise<void> =>
  new Promise((resolve) => {
    if (!isCapture(page)) realTime.setTimeout(resolve, ASSETS_MS);
  });

/** What the first picture of a page still waits for. Sound is no part of it. */
export function pendingAssets(page: Document, isNeeded: (element: Element) => boolean) {
  const media = [...page.querySelectorAll('video')].filter(
    (element) =>
      isNeeded(element) &&
      !element.error &&
      element.networkState !== HTMLMediaElement.NETWORK_NO_SOURCE &&
      element.readyState < 2,
  );
  const images = [...page.images].filter((image) => !image.complete && (image.loading !== 'lazy' || isNeeded(image)));
  return { media, images, fontsLoading: page.fonts.status === 'loading' };
}

/** Answers true once all of it is there or has failed, false when the time is up: a film with a hole is better than none. */
export async function assetsSettled(
  page: Document,
  isNeeded: (element: Element) => boolean,
  longestMs: number,
): Promise<boolean> {
  // `fonts.ready` alone resolves while the fonts of text that is still hidden are unloaded; they would arrive mid-film.
  const fonts = [...page.fonts].map((font) => font.load());
  const { media, images } = pendingAssets(page, isNeeded);
  const all = Promise.allSettled([...fonts, ...images.map((image) => image.decode()), ...media.map(firstPicture)]);
  let timer = 0;
  const late = new Promise<'late'>((resolve) => {
    timer = realTime.setTimeout(() => resolve('late'), longestMs);
  });
  const isLate = (await Promise.race([all, late])) === 'late';
  if (isLate) {
    const stuck = pendingAssets(page, isNeeded);
    const nameOf = ({ currentSrc, src, localName }: HTMLVideoElement | HTMLImageElement) =>
      currentSrc || src || `<${localName}>`;
    console.warn(`[vantora-player] assets-loading timed out after ${longestMs}ms, playing anyway`, {
      stuckMedia: stuck.media.map(nameOf),
      stuckImages: stuck.images.map(nameOf),
      fontsLoading: stuck.fontsLoading,
      documentHidden: page.hidden,
    });
  }
  realTime.clearTimeout(timer);
  return !isLate;
}

function firstPicture(element: HTMLMediaElement): Promise<void> {
  return new Promise((resolve) => {
    for (const name of ['loadeddata', 'error']) element.addEventListener(name, () => resolve(), { once: true });
    // A missing file given by a <source> element fails there, and that event does not bubble.
    element.querySelector('source:last-of-type')?.addEventListener('error', () => resolve(), { once: true });
  });
}
