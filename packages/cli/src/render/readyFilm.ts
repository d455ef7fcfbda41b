import type { RenderEvent } from '@vantora/studio-contracts/exports/toolLines.ts';
import {
  type EarlyStart,
  type OpenSession,
  type SessionRequest,
  openFilmPage,
  openSession,
  pictureSize,
  startRecordingBrowser,
} from './filmSession.ts';
import { usualFramePages } from './pageCounts.ts';

interface HeldFilm {
  folder: string;
  /** Names what its files held when it was opened. */
  state: string;
  opened: Promise<OpenSession>;
  /** Tells whoever asks for the film what was said while it was opened. */
  askedBy: (request: SessionRequest) => void;
}

/**
 * Does what every render begins with before one is asked for: starts the browser, and loads a film into pages of it. Seconds
 * later the first picture comes at once. A film that has changed since is opened anew.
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
    let asker: SessionRequest | undefined;
    const said: ((asker: SessionRequest) => void)[] = [];
    const say = (words: (asker: SessionRequest) => void) => {
      if (asker) words(asker);
      else said.push(words);
    };
    const opened = openSession(
      {
        folder,
        signal,
        tell: (event: RenderEvent) => say(({ tell }) => tell?.(event)),
        warn: (sentence) => say(({ warn }) => warn(sentence)),
      },
      starting,
    ).then((one) => {
      const { session } = one;
      const drawn = Array.from({ length: usualFramePages(session.size) }, () =>
        openFilmPage(session, { drawsItself: true }),
      );
      const shown = Promise.allSettled(drawn).then(() => openFilmPage(session, { drawsItself: false }));
      for (const page of [...drawn, shown]) page.catch(() => {}); // then it is loaded when its turn comes
      session.loaded = { drawn, shown: [shown] };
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
    };
  }

  return {
    /** Settles when the browser has gone. */
    ended,
    /** `state` names what the project's files hold. Settles when its pages are loaded. */
    async hold(folder: string, state: string): Promise<void> {
      if (held?.folder === folder && held.state === state) return;
      const before = held;
      held = { ...open(folder), state };
      const { opened } = held;
      await before?.opened.then(({ session }) => letGo(session)).catch(() => {});
      const { loaded } = (await opened.catch(() => undefined))?.session ?? {};
      await Promise.allSettled([...(loaded?.drawn ?? []), ...(loaded?.shown ?? [])]);
    },
    /** For a render of the film in that state. */
    startOf: (state: string): EarlyStart => ({
      browser: () => (hasEnded ? undefined : starting),
      async film(request) {
        const { folder, composition } = request;
        const opened = await held?.opened.catch(() => undefined);
        if (!held || !opened || hasEnded) return undefined;
        const { session } = opened;
        if (held.folder !== folder || held.state !== state || composition !== undefined) {
          await letGo(session);
          return undefined;
        }
        held.askedBy(request);
        const size = pictureSize(session.film.size, request);
        if (size.width !== session.size.width || size.height !== session.size.height) await closePages(session);
        return { ...opened, session: { ...session, size } };
      },
    }),
  };
}

async function closePages({ loaded }: OpenSession['session']) {
  const pages = [...loaded.drawn.splice(0), ...loaded.shown.splice(0)];
  await Promise.allSettled(pages.map(async (page) => (await page).close()));
}

/** The browser stays. */
async function letGo(session: OpenSession['session']) {
  await closePages(session);
  session.film.close();
}
