import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { createSlots } from '@vantora/studio-contracts/slots.ts';
import { parseForWrite } from '@vantora/core/gsap/scriptPatch.ts';
import { withPlainNames } from '@vantora/core/references/projectPaths.ts';
import { findTimelineScript } from '@vantora/core/source/timelineScript.ts';
import { isMedia } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { track } from '../../frame/reports.ts';
import type { Player } from '../../player/player.ts';
import { readProjectFile, type TextChange } from '../saves/projectFiles.ts';
import { diffTexts } from './diffTexts.ts';
import { showAttributes, showChanges, type AttributesAhead } from './showChanges.ts';

interface FilmPictureParts {
  projectId: string;
  player: Player;
  loadAnew: () => void;
}

/** So long a hand waits for a film that is loaded anew; then it takes hold of what is there. Milliseconds. */
const LONGEST_LOAD = 10_000;

/**
 * Keeps the running film as its files say. A change of times, looks, words or tweens is shown in place; whatever takes
 * more loads the film anew, at the same moment.
 */
export function createFilmPicture({ projectId, player, loadAnew }: FilmPictureParts) {
  /** What the running film shows of each file. */
  let shown = new Map<ProjectPath, Promise<string | null>>();
  /** The newest texts that have been read, for whoever cannot wait. */
  const known = new Map<ProjectPath, string>();
  let page: ProjectPath = FILM_PAGE;
  /** Another page is on its way, and may be built before the next change is written. */
  let isLoading = false;
  let loadsBegun = 0;
  /** Loads that still wait for their texts: a page that gets ready meanwhile is an earlier one. */
  let waiting = 0;
  /** A load that no frame has begun yet: what gets ready before it is an earlier one too. */
  let isAsked = false;
  const whenCurrent: (() => void)[] = [];
  player.onLoad(() => {
    isAsked = false;
    // The player begins some by itself: a film that was left for Home may have changed since.
    isLoading = true;
    loadsBegun += 1;
  });
  player.on('ready', () => {
    isLoading = waiting > 0 || isAsked;
    if (!isLoading) for (const tell of whenCurrent.splice(0)) tell();
  });
  const listeners = new Set<() => void>();
  const readOrNull = (path: ProjectPath) => readProjectFile(projectId, path).catch(() => null);

  /**
   * For a film whose page is about to be loaded. Its text is read before the page is built: a change between both is
   * then shown twice rather than never.
   */
  function begin(path: ProjectPath) {
    page = path;
    isLoading = true;
    loadsBegun += 1;
    const text = readOrNull(path);
    shown = new Map([[path, text]]);
    void text.then((html) => {
      if (html === null) return;
      known.set(path, html);
      requestIdleCallback(() => readAhead(html));
    });
  }
  /** `written`: files that this load answers, so that the word of their change loads nothing a second time. */
  function reload(written: readonly Pick<TextChange, 'path'>[] = []) {
    // Each is a wait that a person sees.
    track('preview_full_reload');
    begin(page);
    // Shown for a moment, an older one would take back what the person has just done.
    player.dropNext();
    for (const { path } of written) if (path !== page) shown.set(path, readOrNull(path));
    // Asked for side by side, the page could be built first, and be older than the text that it is taken to show.
    waiting += 1;
    void Promise.all(shown.values()).then(() => {
      waiting -= 1;
      isAsked = true;
      loadAnew();
    });
  }

  /** One change after another: each says what became of the text before. */
  const inTurn = createSlots(1);

  const note = (changes: readonly TextChange[]) => {
    for (const { path, after } of changes) {
      shown.set(path, Promise.resolve(after));
      known.set(path, after);
    }
    for (const listener of listeners) listener();
  };

  return {
    begin,
    reload,
    isLoading: () => isLoading,
    loadsBegun: () => loadsBegun,
    /** Once, as soon as the newest load is on the screen, and before that film has told its clips. */
    onceCurrent(tell: () => void): void {
      whenCurrent.push(tell);
    },
    /** What the film shows of a file now; from the disk where nobody has read it. */
    read(path: ProjectPath): Promise<string> {
      const known = shown.get(path) ?? Promise.resolve(null);
      return known.then((text) => text ?? readProjectFile(projectId, path));
    },
    /** When the film on the screen is the newest one. */
    whenCurrent: (): Promise<unknown> =>
      isLoading
        ? new Promise<void>((settle) => {
            whenCurrent.push(settle);
            // Before the first film there is nothing to take hold of.
            const giveUp = () => (player.store.getState().at === 'loading' ? wait() : settle());
            const wait = () => setTimeout(giveUp, LONGEST_LOAD);
            wait();
          })
        : Promise.resolve(),
    /** The shown page as it was last read, which may be an edit ago. */
    pageKnown: (): string => known.get(page) ?? '',
    /** Whether the texts that it is known to show are still those on disk. */
    async isCurrent(): Promise<boolean> {
      const same = await Promise.all([...shown].map(async ([path, text]) => (await text) === (await readOrNull(path))));
      return same.every(Boolean);
    },
    /** The film shows the new texts already, as after a movement of the hand. */
    note,
    /** After each change in place. Returns its stop. */
    onShown(listener: () => void): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    /** Before the new texts are worked out, which takes long in a long film. Answers the way back. */
    showAhead: (elements: readonly AttributesAhead[]): Promise<() => void> =>
      inTurn(async () => {
        const link = player.link();
        return link ? showAttributes(link, elements) : () => {};
      }),
    /** Answers whether the film shows them now; it is not loaded anew before the files are written. */
    show: (changes: readonly TextChange[]): Promise<boolean> =>
      inTurn(async () => {
        const done = await showChanges(player.link(), changes, player.playhead.time());
        if (done) note(changes);
        return done;
      }),
    /** Files changed on disk, by whomever. */
    follow: (paths: readonly ProjectPath[]): Promise<void> =>
      inTurn(async () => {
        const changes: TextChange[] = [];
        for (const path of paths) {
          const before = await shown.get(path);
          if (before == null) {
            if (await isPartOfFilm(path)) return reload();
            continue;
          }
          const after = await readOrNull(path);
          if (after === null) return reload();
          if (after !== before) changes.push({ path, before, after });
        }
        if (changes.length === 0) return;
        // A film tells its faults once, as it loads: only another load says whether this change has mended them.
        const mayStay = !isLoading && player.store.getState().failures.length === 0;
        if (mayStay && (await showChanges(player.link(), changes, player.playhead.time()))) note(changes);
        else reload();
      }),
  };

  /** Pages, styles and scripts may be loaded by one another; a medium is named where it is used. */
  async function isPartOfFilm(path: ProjectPath): Promise<boolean> {
    if (/\.(?:html?|css|m?js|json)$/i.test(path)) return true;
    const texts = await Promise.all(shown.values());
    return isMedia(path) && texts.some((text) => text && withPlainNames(text).includes(path));
  }
}

/** The first edit would otherwise wait for the page and its script to be read, and for the readers to be compiled. */
function readAhead(html: string): void {
  diffTexts(html, html);
  parseForWrite(findTimelineScript(html)?.text ?? '');
}

export type FilmPicture = ReturnType<typeof createFilmPicture>;
