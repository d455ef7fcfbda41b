import { CAPTURE_ROOT_READY_MS, CAPTURE_SLOTS } from '@vantora/core/limits.ts';
import { CAPTURE_PARAM, PAGE_GLOBALS } from '@vantora/core/marks.ts';
import type { AnswerForm } from '@vantora/studio-contracts/answerForm.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Bounds, Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { isPrivateHost } from '@vantora/system/http/privateAddress.ts';
import { elementBox, elementBoxes, filmSeconds, unreadyVideos, wasReached } from './answers.ts';
import { createCaptureQueue, type CapturePlace } from './captureQueue.ts';
import { boxesOf, showAlone, showAll } from './elementScripts.ts';
import { VideoNotReady, videoReadinessProbe } from './videoReadiness.ts';

/** Pages of a browser that nobody sees. */
interface HiddenPages {
  open: (
    options: Size & {
      url: string;
      /** What the addresses begin with that the page may go to. */
      staysIn: string;
      scale: number;
      /** For the load and for each later call. */
      timeoutMs: number;
      /** Ending it closes the page. */
      signal?: AbortSignal;
      /** Each answer that the page got; `from` is the server's address. */
      onAnswer: (answer: { url: string; status: number; kind: string; from?: string }) => void;
    },
  ) => Promise<HiddenPage>;
}

interface HiddenPage {
  /** Waits for a promise that the script gives. */
  run: (script: string) => Promise<unknown>;
  /** The answer in the form that is expected: the film's scripts can replace whatever it is asked with. */
  ask: <Answer>(form: AnswerForm<Answer>, script: string) => Promise<Answer>;
  capture: (options: PictureOptions) => Promise<Uint8Array>;
  reload: () => Promise<void>;
  /** Answers the stop. */
  onGone: (hear: () => void) => () => void;
  close: () => Promise<void>;
}

type PagePurpose = 'agent' | 'length' | 'scrubber' | 'run-film' | 'step-still' | 'poster' | 'timeline-thumb';

export interface FilmPageRequest {
  /** The film's page, or a scene's, as a sealed frame loads it. */
  address: string;
  size: Size;
  /** How large the pictures are, as a part of the film's size. */
  scale?: number;
  /** "person" is for what somebody waits for; "length" for measuring. */
  queue: keyof typeof CAPTURE_SLOTS;
  /** For reports; the usual one of its queue without it. */
  purpose?: PagePurpose;
  /** Passes all others of its queue. */
  first?: boolean;
  /** Asked when its turn has come, which may be much later. */
  admit?: () => Promise<boolean>;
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

/** The film does not load, or never gets as far as its first picture. */
export class FilmNotReady extends Error {
  override name = 'FilmNotReady';
}

/** The page's own limit comes first: it can tell what it waited for. */
const longestCallMs = CAPTURE_ROOT_READY_MS + 5000;

const whenReady = `new Promise((ready, fail) => {
  const { whenReady, getDuration } = window.${PAGE_GLOBALS.player};
  whenReady().then(() => ready(getDuration()));
  ${PAGE_GLOBALS.runtime}.setTimeout(() => fail(new Error('preview did not become ready in time')), ${CAPTURE_ROOT_READY_MS});
})`;

const usualPurposes = { person: 'timeline-thumb', agents: 'agent', length: 'length', background: 'run-film' } as const;

const firstFrameMs = 1500;
const onePixel = { type: 'jpeg', clip: { left: 0, top: 0, width: 1, height: 1 } } as const;
const isProxied = Object.keys(process.env).some((name) => /^(?:https?|all)_proxy$/i.test(name));

/** Whose film an address shows. */
const projectOf = (address: string) => /\/api\/projects\/([^/]+)/.exec(address)?.[1] ?? '';

const captureOptions = ({ type = 'jpeg', quality = 85, clip }: PictureOptions) => ({
  type,
  ...(type === 'jpeg' && { quality }),
  ...(clip && { clip }),
});

/** The one way to pictures of a film: hidden pages that show it at any moment, a few at a time. */
export function createFilmPages(hidden: HiddenPages) {
  const queues = {
    person: createCaptureQueue(CAPTURE_SLOTS.person),
    agents: createCaptureQueue(CAPTURE_SLOTS.agents),
    length: createCaptureQueue(CAPTURE_SLOTS.length),
    background: createCaptureQueue(CAPTURE_SLOTS.background),
  };

  const opened = new Set<Required<Pick<FilmPageRequest, 'queue' | 'purpose'>>>();

  async function load(request: FilmPageRequest, place: CapturePlace) {
    const { address, size, scale = 1, queue, purpose = usualPurposes[queue], signal } = request;
    let refusal: number | undefined;
    let isPrivate = false;
    const page = await hidden.open({
      url: `${address}?${CAPTURE_PARAM}`,
      staysIn: address,
      ...size,
      scale,
      timeoutMs: longestCallMs,
      ...(signal && { signal }),
      onAnswer({ kind, status, url, from }) {
        const other = status > 0 && /^https?:/.test(url) && new URL(url).origin !== new URL(address).origin;
        // Behind a proxy every answer comes from the proxy.
        isPrivate ||= other && [new URL(url).hostname, isProxied ? '' : (from ?? '')].some(isPrivateHost);
        if (kind === 'Document' && status >= 400) refusal = status;
      },
    });
    const use = { queue, purpose };
    opened.add(use);
    page.onGone(() => {
      opened.delete(use);
      place.leave();
    });
    try {
      if (refusal !== undefined) throw new Error(`preview answered ${refusal}`);
      return { page, loadedPrivate: () => isPrivate, seconds: await page.ask(filmSeconds, whenReady) };
    } catch (failure) {
      await page.close();
      throw failure;
    }
  }

  return {
    listOpen: () => [...opened],
    dropQueued(projectId: string): void {
      for (const queue of Object.values(queues)) queue.dropWaiting(projectId);
    },

    /** Whoever opens a page closes it. */
    async open(request: FilmPageRequest) {
      const { queue, first = false, signal } = request;
      const place = await queues[queue].enter({ first, owner: projectOf(request.address), ...(signal && { signal }) });
      if (request.admit && !(await request.admit().catch(() => false))) {
        place.leave();
        throw new Refusal('The project changed since it was checked.');
      }
      const { page, loadedPrivate, seconds } = await load(request, place).catch((cause: Error) => {
        place.leave();
        signal?.throwIfAborted();
        throw new FilmNotReady(cause.message, { cause });
      });
      const seek = async (at: Seconds) => {
        const show = `window.${PAGE_GLOBALS.player}.renderSeek(${Number(at)})`;
        if (!(await page.ask(wasReached, show))) {
          // What moves by itself in this film cannot go back: a fresh page follows it there from the start.
          await page.reload();
          await page.run(whenReady);
          await page.run(`window.${PAGE_GLOBALS.player}.setFree(false)`);
          await page.run(show);
        }
        const unready = await page.ask(unreadyVideos, videoReadinessProbe(firstFrameMs));
        if (unready) throw new VideoNotReady(unready);
        // Nobody looks at the page, so only a photograph makes it draw, and a video hands its picture over with that: the
        // first one would still show the moment before, or nothing.
        if (await page.run(`document.querySelector('video') !== null`)) await page.capture(onePixel);
        // What an agent sees leaves this computer.
        if (queue === 'agents' && loadedPrivate())
          throw new Refusal('The film loads from a private network, so no picture of it is passed on.');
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
            const clip = await page.ask(elementBox, showAlone(element));
            return clip && (await page.capture(captureOptions({ ...options, clip })));
          } finally {
            await page.run(showAll);
          }
        },

        /** What a script finds in the page at a moment. */
        async askAt<Answer>(at: Seconds, form: AnswerForm<Answer>, script: string): Promise<Answer> {
          await seek(at);
          return page.ask(form, script);
        },

        /** Where elements are seen at a moment, in the film's pixels; null for those that are not. */
        async boxesAt(at: Seconds, selectors: readonly string[]): Promise<(Bounds | null)[]> {
          await seek(at);
          return page.ask(elementBoxes, boxesOf(selectors));
        },
      };
    },
  };
}

export type FilmPages = ReturnType<typeof createFilmPages>;
export type FilmPage = Awaited<ReturnType<FilmPages['open']>>;
