import type { PreviewEvent } from '@vantora/studio-contracts/preview/messages.ts';
import type { FilmEvents } from './filmEvents.ts';
import { isVideo, type FilmSource } from './filmSource.ts';
import { type IsCurrent, parkFilm, tagOfPage, takeParked } from './parkedFilm.ts';
import { createPreviewLink, type PreviewLink } from './previewLink.ts';
import { createVideoLink, VIDEO_FAILED } from './videoLink.ts';

/** For the app to put a large film's page together, on a busy computer. Milliseconds. */
const LONGEST_ARRIVAL = 45_000;
/** From then on. A film that answers and is not whole by then is shown as it is. */
const LONGEST_PREPARATION = 10_000;
/** From a page's arrival on. One that is no film is shown as it is. */
const LONGEST_VEILED = 1500;
/** Nobody waits for a picture that is there. */
const LONGEST_DRESSING = 500;

/** What a film says once and that stays true, in the order in which it says it. */
const LASTING = ['ready', 'size', 'timeline', 'timeline-ready'] as const;

interface Film {
  source: FilmSource;
  lasting: Map<string, PreviewEvent>;
  frame: HTMLIFrameElement | HTMLVideoElement;
  link: PreviewLink;
  /** What it has said so far while another film was still on the screen. */
  said: PreviewEvent[];
  hasArrived: boolean;
  answers: boolean;
  /** It is shown as it is: nobody waits for more. */
  isLate: boolean;
  isDressed?: true;
  timer: ReturnType<typeof setTimeout>;
}

interface Parts {
  takesParked: boolean;
  on: FilmEvents['on'];
  /** Something that the film on the screen says. */
  heard: (event: PreviewEvent) => void;
  /** Brings a film that waits behind the shown one to the same moment. */
  prepare: (link: PreviewLink) => void;
  /** The last touch to a film that is whole and about to take the place of the shown one. */
  dress: (link: PreviewLink) => Promise<unknown> | undefined;
  /** A film has not said a word. The one before it stays on the screen if it still answers. */
  silent: (isCovered: boolean) => void;
  /** A film that was kept running while it was closed has changed meanwhile. */
  outdated: (src: string) => void;
}

/**
 * The frames in which films run. A changed film is made ready behind the one on the screen and takes its place with its
 * first whole picture, so that an edit never shows an empty stage.
 */
export function createFilmFrames({ takesParked, on, heard, prepare, dress, silent, outdated }: Parts) {
  let box: HTMLElement | undefined;
  let shown: Film | undefined;
  let next: Film | undefined;
  const holds = new Set<() => void>();

  const remove = (film: Film | undefined) => {
    clearTimeout(film?.timer);
    film?.link.send('pause', {});
    film?.link.close();
    film?.frame.remove();
  };
  const dropNext = () => {
    remove(next);
    next = undefined;
  };

  const show = (film: Film) => {
    const before = shown;
    next = undefined;
    shown = film;
    film.frame.style.zIndex = '1';
    remove(before);
    // Where it stood meanwhile no longer matters; what it is does.
    for (const event of film.said.splice(0)) if (event.type !== 'state' && event.type !== 'seeked') heard(event);
  };

  const open = (source: FilmSource): Film => {
    const parked = takesParked && typeof source === 'string' && !shown ? takeParked(source, box!) : undefined;
    const frame = parked?.frame ?? (isVideo(source) ? videoOf(source) : sealedFrameOf(source));
    Object.assign(frame.style, { position: 'absolute', inset: '0', width: '100%', height: '100%', border: '0' });
    if (!parked) box!.append(frame);
    const tell = (event: PreviewEvent) => hear(film, event);
    const link =
      frame instanceof HTMLVideoElement ? createVideoLink(frame, tell, on) : createPreviewLink(frame, tell, on);
    const film: Film = {
      source,
      lasting: new Map(),
      frame,
      link,
      said: [],
      hasArrived: false,
      answers: false,
      isLate: false,
      timer: setTimeout(() => void late(film), LONGEST_ARRIVAL),
    };
    // A page that is no film says nothing.
    frame.addEventListener('load', () => noteArrival(film), { once: true });
    if (parked) {
      queueMicrotask(() => parked.told.forEach(tell));
      void Promise.all([parked.tag, tagOfPage(parked.src)]).then(([then, now]) => {
        if ((then === null || then !== now) && film === shown) outdated(parked.src);
      });
    }
    return film;
  };

  const unveil = ({ frame }: Film) => void (frame.style.opacity = '');

  const noteArrival = (film: Film) => {
    if (film.hasArrived || (film !== shown && film !== next)) return;
    film.hasArrived = true;
    setTimeout(() => unveil(film), LONGEST_VEILED);
    clearTimeout(film.timer);
    film.timer = setTimeout(() => void late(film), LONGEST_PREPARATION);
  };

  const late = async (film: Film) => {
    film.isLate = film.answers;
    if (film.answers) return showDue();
    if (film === next) dropNext();
    // A newer film is on its way, and has its own time.
    if (next) return;
    const asked = shown;
    // A script without end stops every film of its process. Only when all its frames are gone does the browser end it.
    const isAlive = asked?.answers && (await asked.link.request('assets-loading')) !== null;
    if (next || shown !== asked) return;
    if (!isAlive) {
      remove(shown);
      shown = undefined;
    }
    silent(shown !== undefined);
  };

  const hear = (film: Film, event: PreviewEvent) => {
    noteArrival(film);
    film.answers ||= event.type === 'ready';
    if (LASTING.some((type) => type === event.type)) film.lasting.set(event.type, event);
    // A file that cannot be read has said all it will.
    if (isVideo(film.source) && event.type === 'diagnostic' && event.code === VIDEO_FAILED) {
      clearTimeout(film.timer);
      film.isLate = true;
    }
    if (event.type === 'timeline-ready') unveil(film);
    if (film === shown) return heard(event);
    film.said.push(event);
    if (event.type === 'ready') {
      prepare(film.link);
      // Frames of one page share a way to the loudspeakers, which Chromium closes with the frame that opened it. The sound
      // of this one has to take another.
      film.link.send('set-web-audio-media-disabled', { disabled: false });
    }
    showDue();
  };

  const showDue = () => {
    if (!next || holds.size > 0) return;
    const isWhole = next.said.some((one) => one.type === 'timeline-ready' && one.assetsReady);
    if (next.isLate) show(next);
    else if (isWhole && next.said.some((one) => one.type === 'seeked')) void showDressed(next);
  };

  const showDressed = async (film: Film) => {
    if (film.isDressed) return;
    const dressing = dress(film.link);
    if (!dressing) return show(film);
    film.isDressed = true;
    await Promise.race([dressing, new Promise((settle) => setTimeout(settle, LONGEST_DRESSING))]);
    film.isLate = true;
    if (film === next) showDue();
  };

  const load = (source: FilmSource): boolean => {
    if (!box) return false;
    dropNext();
    const film = open(source);
    if (!shown) {
      shown = film;
      // Until its script has placed them, all parts of a film lie over each other.
      if (film.frame instanceof HTMLIFrameElement && !film.lasting.size) film.frame.style.opacity = '0';
      return false;
    }
    next = film;
    void lookAfter(shown, film);
    return true;
  };

  /**
   * One that hangs lets no other film of its process arrive, and would hold up the next one until the longest time is over.
   * A busy computer may miss one question.
   */
  const lookAfter = async (before: Film, film: Film) => {
    const isSilent = async () => before.answers && (await before.link.request('assets-loading')) === null;
    if (!((await isSilent()) && (await isSilent())) || shown !== before || film !== next || film.hasArrived) return;
    dropNext();
    remove(shown);
    shown = undefined;
    silent(false);
  };

  return {
    link: () => shown?.link,
    /** Somebody has hold of something in the film on the screen: it stays until the returned release is called. */
    hold(): () => void {
      const letGo = () => {
        holds.delete(letGo);
        showDue();
      };
      holds.add(letGo);
      return letGo;
    },
    /** Where the frames are put; undefined takes them all away. */
    moveTo(element: HTMLElement | undefined) {
      holds.clear();
      dropNext();
      remove(shown);
      shown = undefined;
      box = element;
    },
    /** Keeps the film on the screen running, at its beginning, for the next player that loads it. */
    park(isCurrent: IsCurrent) {
      if (!shown || next || typeof shown.source !== 'string' || !(shown.frame instanceof HTMLIFrameElement)) return;
      const { source: src, frame, link, lasting, timer } = shown;
      link.send('seek', { timeSeconds: 0, frame: 0 });
      if (!parkFilm({ src, frame, told: LASTING.flatMap((type) => lasting.get(type) ?? []) }, isCurrent)) return;
      clearTimeout(timer);
      link.close();
      shown = undefined;
    },
    /** Answers whether another film stays on the screen meanwhile. */
    load,
    /** What waits behind the shown film is older than the files, and another is about to be loaded. */
    dropNext,
    /** The same film in a fresh page, unless another is on its way. Answers whether it is loaded. */
    loadAgain: (): boolean => shown !== undefined && !next && load(shown.source),
  };
}

function sealedFrameOf(source: FilmSource): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  // No origin of its own: what runs inside finds neither this page nor the computer.
  frame.setAttribute('sandbox', 'allow-scripts');
  frame.toggleAttribute('data-vantora-frame', true);
  return Object.assign(frame, {
    className: 'vnap-iframe',
    title: 'Vantora Composition',
    name: 'vantora-composition',
    allow: 'autoplay; fullscreen',
    tabIndex: -1,
    referrerPolicy: 'no-referrer',
    ...(typeof source === 'string' ? { src: source } : { srcdoc: source.html }),
  });
}

function videoOf(src: string): HTMLVideoElement {
  return Object.assign(document.createElement('video'), {
    className: 'vnap-video',
    playsInline: true,
    preload: 'auto',
    src,
  });
}
