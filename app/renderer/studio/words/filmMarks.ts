import { sceneFiles } from '@vantora/core/words/sceneFiles.ts';
import { NO_MARKS, readFilmMarks } from '@vantora/core/words/script/readFilmMarks.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { FilmMarks, SpeakingClip } from '@vantora/studio-contracts/words/script.ts';
import { noteError } from '../../frame/reports.ts';

interface FilmMarksParts {
  clips: () => readonly SpeakingClip[];
  /** Calls back whenever the film's clips have changed, and answers the end of it. */
  onClips: (changed: () => void) => () => void;
  read: (path: ProjectPath) => Promise<string>;
}

/** What word edits have left in the open film, for as long as somebody listens. */
export function createFilmMarks({ clips, onClips, read }: FilmMarksParts) {
  const listeners = new Set<() => void>();
  let marks: FilmMarks = NO_MARKS;
  let newest = 0;
  let stop: (() => void) | undefined;

  async function follow(): Promise<void> {
    const number = ++newest;
    try {
      const html = await read(FILM_PAGE);
      const files = await sceneFiles(html, read);
      if (number !== newest) return; // a newer reading has begun
      const found = readFilmMarks({ html, files }, clips());
      if (asText(found) === asText(marks)) return;
      marks = found;
      for (const listener of listeners) listener();
    } catch (failure) {
      if (number === newest) noteError(failure, 'filmMarks');
    }
  }

  return {
    get: () => marks,
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      if (listeners.size === 1) {
        stop = onClips(() => void follow());
        void follow();
      }
      return () => {
        if (!listeners.delete(listener) || listeners.size > 0) return;
        stop?.();
        newest += 1;
        marks = NO_MARKS;
      };
    },
  };
}

const asText = (marks: FilmMarks) =>
  JSON.stringify(marks, (_, value: unknown) => (value instanceof Map || value instanceof Set ? [...value] : value));
