import { CAPTURE_ROOT_READY_MS, CAPTURE_SLOTS } from '@vantora/core/limits.ts';
import { CAPTURE_PARAM, PAGE_GLOBALS } from '@vantora/core/marks.ts';
import type { Bounds, HiddenPages } from '@vantora/shell/types.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { createCaptureLane, type CapturePlace } from './captureLane.ts';
import { boxesOf, showAlone, showAll } from './elementScripts.ts';

export interface FilmPageRequest {
  /** The film's page, or a scene's, as a sealed frame loads it. */
  address: string;
  size: Size;
  /** Of the pictures, as a part of the film's size. */
  scale?: number;
  /** "person" is for what somebody waits for; "length" for measuring. */
  lane: keyof typeof CAPTURE_SLOTS;
  /** Passes all others of its lane. */
  first?: boolean;
  /** Ending it closes the page. */
  signal?: AbortSignal;
}

export interface PictureOptions {
  type?: 'jpeg' | 'png';
  quality?: number;
  /** A part of the film, in its own pixels. */
  clip?: Bounds;
}

export interface ElementChoice {
  selector: string;
  /** Among those that the selector finds. */
  index: number;
}

/** A video on the screen has no picture to show: its file, or the copy that can be played, is not there yet. */
export class VideoNotReady extends Error {
  override name = 'VideoNotReady';
}

/** The film does not load, or never gets as far as its first picture. */
export class FilmNotReady extends Error {
  override name = 'FilmNotReady';
}

/** The page's own limit comes first: it can tell what it waited for. */
const longestCallMs = CAPTURE_ROOT_READY_MS + 5000;

const whenReady = `new Promise((ready, fail) => {
  const since = performance.now();
  const look = () => {
    if (window.${PAGE_GLOBALS.renderReady}) ready(window.${PAGE_GLOBALS.player}.getDuration());
    else if (performance.now() - since > ${CAPTURE_ROOT_READY_MS}) fail(new Error('The film did not get ready.'));
    else setTimeout(look, 20);
  };
  look();
})`;

const missingVideos = `[...document.querySelectorAll('video')].filter((video) => {
  if (video.readyState >= 2 || video.error || video.networkState === 3) return false;
  const { left, top, right, bottom } = video.getBoundingClientRect();
  return right > 0 && bottom > 0 && left < innerWidth && top < innerHeight && right > left && bottom > top &&
    video.checkVisibility({ opacityProperty: true, visibilityProperty: true });
}).length`;

const captureOptions = ({ type = 'jpeg', quality = 85, clip }: PictureOptions) => ({
  type,
  ...(type === 'jpeg' && { quality }),
  ...(clip && { clip }),
});

/** The one way to pictures of a film: hidden pages that show it at any moment, a few at a time. */
export function createFilmPages(hidden: Pick<HiddenPages, 'open'>) {
  const lanes = {
    person: createCaptureLane(CAPTURE_SLOTS.person),
    agents: createCaptureLane(CAPTURE_SLOTS.agents),
    length: createCaptureLane(CAPTURE_SLOTS.length),
    background: createCaptureLane(CAPTURE_SLOTS.background),
  };

  async function load({ address, size, scale = 1, signal }: FilmPageRequest, place: CapturePlace) {
    let refusal: number | undefined;
    const page = await hidden.open({
      url: `${address}?${CAPTURE_PARAM}`,
      ...size,
      scale,
      timeoutMs: longestCallMs,
      ...(signal && { signal }),
      onAnswer({ kind, status }) {
        if (kind === 'Document' && status >= 400) refusal = status;
      },
    });
    page.onGone(place.leave);
    try {
      if (refusal !== undefined) throw new Error(`preview answered ${refusal}`);
      return { page, seconds: await page.run<Seconds>(whenReady) };
    } catch (failure) {
      await page.close();
      throw failure;
    }
  }

  return {
    /** Whoever opens a page closes it. */
    async open(request: FilmPageRequest) {
      const { lane, first = false, signal } = request;
      const place = await lanes[lane].enter({ first, ...(signal && { signal }) });
      const { page, seconds } = await load(request, place).catch((cause: Error) => {
        place.leave();
        signal?.throwIfAborted();
        throw new FilmNotReady(cause.message, { cause });
      });
      const seek = async (at: Seconds) => {
        await page.run(`window.${PAGE_GLOBALS.player}.renderSeek(${Number(at)})`);
        if ((await page.run<number>(missingVideos)) > 0)
          throw new VideoNotReady('a visible video had no frame at the capture moment');
      };

      return {
        /** How long the film is. */
        seconds,
        spare: place.spare,
        onGone: page.onGone,
        close: page.close,

        async pictureAt(at: Seconds, options: PictureOptions = {}): Promise<Uint8Array> {
          await seek(at);
          return page.capture(captureOptions(options));
        },

        /** Only this element, with nothing around it; null where it is not seen at that moment. */
        async elementAt(at: Seconds, element: ElementChoice, options: PictureOptions = {}): Promise<Uint8Array | null> {
          await seek(at);
          try {
            const clip = await page.run<Bounds | null>(showAlone(element));
            return clip && (await page.capture(captureOptions({ ...options, clip })));
          } finally {
            await page.run(showAll);
          }
        },

        /** What a script finds in the page at a moment. */
        async askAt<Answer>(at: Seconds, script: string): Promise<Answer> {
          await seek(at);
          return page.run<Answer>(script);
        },

        /** Where elements are seen at a moment, in the film's pixels; null for those that are not. */
        async boxesAt(at: Seconds, selectors: readonly string[]): Promise<(Bounds | null)[]> {
          await seek(at);
          return page.run(boxesOf(selectors));
        },
      };
    },
  };
}

export type FilmPages = ReturnType<typeof createFilmPages>;
export type FilmPage = Awaited<ReturnType<FilmPages['open']>>;
