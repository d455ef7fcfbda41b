import { sceneFiles } from '@vantora/core/words/sceneFiles.ts';
import { NO_MARKS, readFilmMarks } from '@vantora/core/words/script/readFilmMarks.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { FilmMarks, SpeakingClip } from '@vantora/studio-contracts/words/script.ts';
import { noteError } from '../../frame/reports.ts';
import { createFollowing } from '../../player/listeners.ts';

interface FilmMarksParts {
  clips: () => readonly SpeakingClip[];
  /** Calls back whenever the film's clips have changed, and answers the end of it. */
  onClips: (changed: () => void) => () => void;
  read: (path: ProjectPath) => Promise<string>;
}

/** The marks with the clips that they were read for: beside other clips they would speak of words that are not there. */
interface ReadMarks {
  clips: readonly SpeakingClip[];
  marks: FilmMarks;
}

/** What word edits have left in the open film, for as long as somebody listens. */
export function createFilmMarks({ clips, onClips, read }: FilmMarksParts) {
  let known: ReadMarks | undefined;
  let newest = 0;

  async function follow(): Promise<void> {
    const number = ++newest;
    try {
      const html = await read(FILM_PAGE);
      const files = await sceneFiles(html, read);
      if (number !== newest) return; // a newer reading has begun
      const now = clips();
      const found = { clips: now, marks: readFilmMarks({ html, files }, now) };
      if (known && asText(found) === asText(known)) return;
      tell(found);
    } catch (failure) {
      if (number !== newest) return;
      noteError(failure, 'filmMarks');
      if (!known) tell({ clips: clips(), marks: NO_MARKS });
    }
  }
  function tell(read: ReadMarks) {
    known = read;
    following.tell();
  }

  const following = createFollowing(() => {
    const stop = onClips(() => void follow());
    void follow();
    return () => {
      stop();
      newest += 1;
      known = undefined;
    };
  });
  return {
    /** Undefined until they have been read. */
    get: () => known,
    subscribe: following.subscribe,
  };
}

const asText = (read: ReadMarks) =>
  JSON.stringify(read, (_, value: unknown) => (value instanceof Map || value instanceof Set ? [...value] : value));
