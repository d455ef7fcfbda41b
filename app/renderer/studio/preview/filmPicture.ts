import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { Player } from '../../player/player.ts';
import { FILM_PAGE } from '../clipKey.ts';
import { readProjectFile, type TextChange } from '../saves/projectFiles.ts';
import { showChanges } from './showChanges.ts';

interface FilmPictureParts {
  projectId: string;
  player: Player;
  loadAnew: () => void;
}

/**
 * Keeps the running film as its files say. A change of times, looks, words or tweens is shown in place; whatever takes
 * more loads the film anew, at the same moment.
 */
export function createFilmPicture({ projectId, player, loadAnew }: FilmPictureParts) {
  /** What the running film shows of each file. */
  let shown = new Map<ProjectPath, Promise<string | null>>();
  let page: ProjectPath = FILM_PAGE;
  let last: Promise<unknown> = Promise.resolve();

  /**
   * For a film whose page is about to be loaded. Its text is read before the page is built: a change between both is
   * then shown twice rather than never.
   */
  function begin(path: ProjectPath) {
    page = path;
    shown = new Map([[path, readProjectFile(projectId, path).catch(() => null)]]);
  }
  function reload() {
    begin(page);
    loadAnew();
  }

  /** One change after another: each says what became of the text before. */
  function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const own = last.then(work, work);
    last = own.catch(() => {});
    return own;
  }

  const note = (changes: readonly TextChange[]) => {
    for (const { path, after } of changes) shown.set(path, Promise.resolve(after));
  };

  return {
    begin,
    reload,
    /** What the film shows of a file now; from the disk where nobody has read it. */
    read(path: ProjectPath): Promise<string> {
      const known = shown.get(path) ?? Promise.resolve(null);
      return known.then((text) => text ?? readProjectFile(projectId, path));
    },
    /** The film shows the new texts already, as after a movement of the hand. */
    note,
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
          const after = before == null ? null : await readProjectFile(projectId, path).catch(() => null);
          // What nobody has read yet, or is no text, may be anything in the film.
          if (before == null || after === null) return reload();
          if (after !== before) changes.push({ path, before, after });
        }
        if (changes.length === 0) return;
        if (await showChanges(player.link(), changes, player.playhead.time())) note(changes);
        else reload();
      }),
  };
}

export type FilmPicture = ReturnType<typeof createFilmPicture>;
