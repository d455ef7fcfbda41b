import type { RenderEvent } from '@vantora/studio-contracts/exports/toolLines.ts';
import { mkdtemp } from 'node:fs/promises';
import { join } from 'node:path';
import { readFacts } from '../film/readFacts.ts';
import type { FilmFacts } from '../page/messages.ts';
import {
  type EarlyStart,
  type FilmSession,
  type OpenSession,
  type SessionRequest,
  openFilmPage,
  openSession,
  pictureSize,
  startRecordingBrowser,
} from './filmSession.ts';
import { whileAlive } from './framePage.ts';
import { makeSound } from './makeSound.ts';
import { usualFramePages } from './pageCounts.ts';

interface HeldFilm {
  folder: string;
  /** Names what its files held when it was opened. */
  state: string;
  opened: Promise<OpenSession>;
  /** Tells whoever asks for the film what was said while it was opened. */
  askedBy: (request: SessionRequest) => void;
  /** Ends what is still being made of it. */
  stop: () => void;
}

/** Nearly all films are exported so. */
const USUAL_FORMAT = 'mp4';
/** The mix of a longer film would need too much of the memory that it is made in. */
const LONGEST_SOUND_S = 300;

/**
 * Does what every render begins with before one is asked for: starts the browser, loads a film into pages of it, and makes its
 * sound. Seconds later the first picture comes at once. A film that has changed since is opened anew.
 */
export function createReadyFilm(signal: AbortSignal) {
  const starting = startRecordingBrowser({ signal });
  let hasEnded = false;
  const ended = starting
    .then((browser) => browser.ended)
    .catch(() => {}) // told to whoever asks for a film
    .then(() => void (hasEnded = true));
  let held: HeldFilm | undefined;

  function open(folder: string): Omit<HeldFilm, 'state'> {
    const ending = new AbortController();
    let asker: SessionRequest | undefined;
    const said: ((asker: SessionRequest) => void)[] = [];
    const say = (words: (asker: SessionRequest) => void) => {
      if (asker) words(asker);
      else said.push(words);
    };
    const tell = (event: RenderEvent) => say((one) => one.tell?.(event));
    const warn = (sentence: string) => say((one) => one.warn(sentence));
    const opened = openSession({ folder, signal, tell, warn }, starting).then((one) => {
      load(one.session, AbortSignal.any([signal, ending.signal]));
      return one;
    });
    opened.catch(() => {}); // whoever asks for the film opens it anew, and hears why
    return {
      folder,
      opened,
      askedBy(request) {
        asker = request;
        for (const words of said) words(request);
      },
      stop: () => ending.abort(),
    };
  }

  return {
    /** Settles when the browser has gone. */
    ended,
    /** `state` names what the project's files hold. Settles when its pages are loaded. */
    async hold(folder: string, state: string): Promise<void> {
      if (held?.folder === folder && held.state === state) return;
      if (held) letGo(held);
      held = { ...open(folder), state };
      const { loaded } = (await held.opened.catch(() => undefined))?.session ?? {};
      await Promise.allSettled([...(loaded?.drawn ?? []), ...(loaded?.shown ?? [])]);
    },
    /** For a render of the film in that state. */
    startOf: (state: string): EarlyStart => ({
      browser: () => (hasEnded ? undefined : starting),
      async film(request) {
        if (!held || hasEnded) return undefined;
        if (held.folder !== request.folder || held.state !== state || request.composition !== undefined) {
          letGo(held);
          return undefined;
        }
        const opened = await held.opened.catch(() => undefined);
        if (!opened) return undefined;
        const { session } = opened;
        held.askedBy(request);
        if (!session.sound) held.stop(); // the render makes it in its own way
        const size = pictureSize(session.film.size, request);
        if (size.width !== session.size.width || size.height !== session.size.height) void closePages(session);
        return { ...opened, session: { ...session, size } };
      },
    }),
  };
}

function load(session: FilmSession, signal: AbortSignal) {
  const openDrawn = () => openFilmPage(session, { drawsItself: true });
  const [first, ...others] = Array.from({ length: usualFramePages(session.size) }, openDrawn);
  const asked = first!.then(async (page) => {
    const facts = await whileAlive(page, readFacts(page));
    if (facts.seconds <= LONGEST_SOUND_S) makeEarlySound(session, facts, signal).catch(() => {}); // then the render does
    if (facts.isFree) return page;
    await page.close();
    return openDrawn();
  });
  const drawn = [asked, ...others];
  const shown = Promise.allSettled(drawn).then(() => openFilmPage(session, { drawsItself: false }));
  for (const page of [...drawn, shown]) page.catch(() => {}); // then it is loaded when its turn comes
  session.loaded = { drawn, shown: [shown] };
}

async function makeEarlySound(session: FilmSession, facts: FilmFacts, signal: AbortSignal) {
  // It goes with the browser.
  const folder = await mkdtemp(join(session.browser.profile, 'sound-'));
  session.sound = await makeSound(session, { facts, format: USUAL_FORMAT, folder, signal }).made;
}

async function closePages({ loaded }: FilmSession) {
  const pages = [...loaded.drawn.splice(0), ...loaded.shown.splice(0)];
  await Promise.allSettled(pages.map(async (page) => (await page).close()));
}

/** The browser stays. */
function letGo({ opened, stop }: HeldFilm) {
  stop();
  opened.then(({ session }) => closePages(session).then(() => session.film.close())).catch(() => {});
}
