import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { createCaptureQueue, type CaptureQueue } from './captureQueue.ts';
import { VideoNotReady } from './videoReadiness.ts';
import {
  FilmNotReady,
  type ElementChoice,
  type FilmPage,
  type FilmPageRequest,
  type FilmPages,
  type PictureOptions,
} from './filmPages.ts';

const idleMs = 8000;
const failureHoldsMs = 5 * 60_000;

export interface StillRequest extends PictureOptions {
  element?: ElementChoice;
  address: string;
  /** Another one when the film has changed. */
  version: string;
  size: Size;
  scale: number;
  at: Seconds;
  queue?: FilmPageRequest['queue'];
  purpose?: FilmPageRequest['purpose'];
  /** Somebody looks at the place where it will appear: it passes the others. */
  first?: boolean;
  signal: AbortSignal;
}

interface OpenPage {
  address: string;
  version: string;
  page: Promise<FilmPage>;
  /** False while it waits in its queue. */
  hasPlace: boolean;
  turns: CaptureQueue;
  /** How many pictures are still asked of it. */
  wanted: number;
  keepOn: () => void;
}

/** Single pictures of a film. Its page stays open for a while, since most are asked for in rows. */
export function createFilmStills(pages: FilmPages) {
  const open = new Map<string, OpenPage>();
  /**
   * A film that hangs would keep a processor busy for each picture anew. One failure is none of that: the browser may have
   * ended, or the machine was busy.
   */
  const failed = new Map<string, { failure: unknown; at: number; isSecond: boolean }>();

  /** Pictures that somebody waits for, with the page that makes each. */
  const urgent = new Map<Promise<unknown>, OpenPage>();

  async function close(key: string, entry: OpenPage) {
    if (open.get(key) === entry) open.delete(key);
    entry.keepOn();
    await entry.page.then((page) => page.close()).catch(() => undefined);
  }

  function entryFor(request: StillRequest): [string, OpenPage] {
    const { address, version, size, scale, queue = 'person', purpose, first = false } = request;
    const key = JSON.stringify([address, version, size, scale, queue]);
    const known = open.get(key);
    if (known) return [key, known];
    const film = address + version;
    for (const [other, { at }] of failed) if (Date.now() - at > failureHoldsMs) failed.delete(other);
    const before = failed.get(film);
    if (before?.isSecond) throw before.failure;
    for (const [otherKey, other] of open)
      if (other.address === address && other.version !== version && !other.wanted) void close(otherKey, other);
    const admit = async () => (entry.hasPlace = true);
    const page = pages.open({ address, size, scale, queue, purpose, first, admit });
    const entry: OpenPage = {
      address,
      version,
      page,
      hasPlace: false,
      turns: createCaptureQueue(1),
      wanted: 0,
      keepOn: () => undefined,
    };
    page.then(
      (opened) => {
        failed.delete(film);
        opened.onGone(() => {
          if (open.get(key) === entry) open.delete(key);
        });
      },
      (failure: unknown) => {
        // Pages of two sizes that fail together have failed once.
        const isSecond = before !== undefined;
        if (failure instanceof FilmNotReady) failed.set(film, { failure, at: Date.now(), isSecond });
        void close(key, entry);
      },
    );
    open.set(key, entry);
    return [key, entry];
  }

  /** Closes it after a while, or at once when another film waits for its place. */
  function rest(key: string, entry: OpenPage) {
    const idle = setTimeout(() => void close(key, entry), idleMs).unref();
    let unspare = () => {};
    let isOver = false;
    entry.keepOn = () => {
      isOver = true;
      clearTimeout(idle);
      unspare();
    };
    entry.page.then(
      (page) => {
        if (!isOver) unspare = page.spare(() => void close(key, entry));
      },
      () => undefined,
    );
  }

  /** Pages share the processors. Not for one that waits for a place: that may be this page's own. */
  async function giveWay(entry: OpenPage) {
    // An urgent picture of its own waits behind this one, and the other page may be waiting for that.
    if ([...urgent.values()].includes(entry)) return;
    await Promise.allSettled([...urgent].flatMap(([done, other]) => (other.hasPlace ? [done] : [])));
  }

  async function draw(key: string, entry: OpenPage, request: StillRequest): Promise<Uint8Array | null> {
    const { at, first = false, signal, type, quality, clip, element } = request;
    const turn = await entry.turns.enter({ first, signal });
    try {
      const page = await entry.page;
      if (!first) await giveWay(entry);
      signal.throwIfAborted();
      const how = { type, quality, clip };
      return element ? await page.elementAt(at, element, how) : await page.pictureAt(at, how);
    } catch (failure) {
      // A page that has failed once may hang: the next picture gets a new one.
      if (!signal.aborted && !(failure instanceof VideoNotReady) && open.get(key) === entry) open.delete(key);
      throw failure;
    } finally {
      turn.leave();
    }
  }

  return {
    /** Null where the element is not seen at that moment. */
    async still(request: StillRequest): Promise<Uint8Array | null> {
      request.signal.throwIfAborted();
      const [key, entry] = entryFor(request);
      entry.keepOn();
      entry.wanted++;
      const drawn = draw(key, entry, request);
      if (request.first) urgent.set(drawn, entry);
      return drawn.finally(() => {
        urgent.delete(drawn);
        if (--entry.wanted === 0) void (open.get(key) === entry ? rest(key, entry) : close(key, entry));
      });
    },
    end: () => Promise.all([...open].map(([key, entry]) => close(key, entry))),
  };
}

export type FilmStills = ReturnType<typeof createFilmStills>;
