/*
 * Takes pictures of a film through hidden pages that are kept open between requests. A request
 * finds or opens the page for its film, version, size and scale, waits for its turn there, seeks,
 * and captures the whole picture or one element. The map of open pages is the shared state:
 * entries leave it when they idle, fail, become outdated or have to make room. Work on one page is
 * strictly one at a time, because seeking and fading change what the next capture would see.
 */
import { CAPTURE_PARAM, PAGE_GLOBALS } from '@vantora/core/marks.ts';
import type { Bounds, HiddenPage, HiddenPages } from '@vantora/shell/types.ts';
import { createSlots } from '@vantora/studio-server/media/slots.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';

const idleMs = 8000;
const mostPages = 3;
const readyWithinMs = 15_000;

export interface StillRequest {
  /** The film's page, or a scene's, as a sealed frame loads it. */
  address: string;
  /** Another one when the film has changed. */
  version: string;
  size: Size;
  /** Of the picture, as a part of the film's. */
  scale: number;
  at: Seconds;
  type: 'jpeg' | 'png';
  /** Only this element, with nothing around it. */
  element?: { selector: string; index: number };
  /**
   * Looked at once, when the request's turn comes; a capture that has begun is not broken off.
   */
  signal: AbortSignal;
}

/**
 * The page is kept as a promise, so requests that come while it still loads share it instead of
 * opening another.
 */
interface OpenPage {
  page: Promise<HiddenPage>;
  inTurn: ReturnType<typeof createSlots>;
  idle?: NodeJS.Timeout;
}

/**
 * Looks every 20 ms until the player can seek; without the limit, a film that never gets ready
 * would hold its waiting requests for good.
 */
const whenReady = `new Promise((ready, fail) => {
  const since = performance.now();
  const look = () => {
    if (window.${PAGE_GLOBALS.renderReady}) ready();
    else if (performance.now() - since > ${readyWithinMs}) fail(new Error('The film did not get ready.'));
    else setTimeout(look, 20);
  };
  look();
})`;

/** Fades everything beside the element and its parents; answers the element's place with a margin, or null. */
const frameElement = ({ selector, index }: { selector: string; index: number }) => `(() => {
  let found;
  try { found = [...document.querySelectorAll(${JSON.stringify(selector)})]; } catch { return null; }
  const element = found[Math.min(Math.max(0, Math.floor(${index})), found.length - 1)];
  if (!element) return null;
  const faded = (window.__vnaThumbnailFaded ??= []);
  for (let at = element; at.parentElement; at = at.parentElement)
    for (const other of at.parentElement.children) {
      if (other === at || !other.style) continue;
      faded.push([other, other.style.getPropertyValue('opacity'), other.style.getPropertyPriority('opacity')]);
      other.style.setProperty('opacity', '0', 'important');
    }
  const box = element.getBoundingClientRect();
  if (box.width < 4 || box.height < 4) return null;
  const left = Math.max(0, box.left - 8), top = Math.max(0, box.top - 8);
  return {
    left, top,
    width: Math.max(1, Math.min(innerWidth, box.right + 8) - left),
    height: Math.max(1, Math.min(innerHeight, box.bottom + 8) - top),
  };
})()`;

/**
 * Puts the opacities back, last one first, so that an element noted twice ends with its earliest
 * value. The splice empties the list, so the next still starts with none.
 */
const unframe = `for (const [element, value, priority] of (window.__vnaThumbnailFaded ?? []).splice(0).reverse())
  element.style.setProperty('opacity', value, priority);`;

/** Pictures of a film at any moment. Its page stays open for a while, since most are asked for in rows. */
export function createFilmStills(hidden: Pick<HiddenPages, 'open'>) {
  const open = new Map<string, OpenPage>();

  async function close(key: string) {
    // The entry leaves the map before the first await, so a request that comes during the closing
    // opens a new page and the count of pages falls at once.
    const entry = open.get(key);
    open.delete(key);
    clearTimeout(entry?.idle);
    await entry?.page.then((page) => page.close()).catch(() => undefined);
  }

  function pageFor({ address, version, size, scale }: StillRequest): [string, OpenPage] {
    // The moment, the type and the element are left out on purpose: a row of stills that differ
    // only in these uses one page.
    const key = JSON.stringify([address, version, size, scale]);
    let entry = open.get(key);
    if (!entry) {
      for (const other of open.keys()) {
        const [otherAddress, otherVersion] = JSON.parse(other) as string[];
        // A map keeps the order of insertion, so the page opened first goes first. With three
        // open, closing one brings the size to two, and the others then go only if they show
        // another version of the same film.
        if (open.size >= mostPages || (otherAddress === address && otherVersion !== version)) void close(other);
      }
      const page = hidden.open({ url: `${address}?${CAPTURE_PARAM}`, ...size, scale }).then(async (opened) => {
        opened.onGone(() => void open.delete(key));
        await opened.run(whenReady);
        return opened;
      });
      entry = { page, inTurn: createSlots(1) };
      // Forgets a page that failed to open, so the next request for the same key tries anew.
      page.catch(() => void close(key));
      open.set(key, entry);
    }
    // Stops the countdown while a request is on its way; still() starts it again when done.
    clearTimeout(entry.idle);
    return [key, entry];
  }

  return {
    /** Null where the element is not seen at that moment. */
    async still(request: StillRequest): Promise<Uint8Array | null> {
      const { at, type, element, signal } = request;
      const [key, entry] = pageFor(request);
      try {
        return await entry.inTurn(async () => {
          // Checked after the wait for the turn, so requests given up in the meantime cost no
          // seek.
          signal.throwIfAborted();
          const page = await entry.page;
          await page.run(`window.${PAGE_GLOBALS.player}.renderSeek(${at})`);
          if (!element) return page.capture({ type, ...(type === 'jpeg' && { quality: 85 }) });
          try {
            const clip = await page.run<Bounds | null>(frameElement(element));
            return clip && (await page.capture({ type, clip }));
          } finally {
            await page.run(unframe);
          }
        });
      } finally {
        clearTimeout(entry.idle);
        // Runs after failures too, or the page would stay open with no countdown. With unref, the
        // timer does not keep the process alive.
        entry.idle = setTimeout(() => void close(key), idleMs).unref();
      }
    },
    end: () => Promise.all([...open.keys()].map(close)),
  };
}

export type FilmStills = ReturnType<typeof createFilmStills>;
