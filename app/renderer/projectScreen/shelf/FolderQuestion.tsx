/*
 * Asks what to do with a dropped folder and carries out the answer. A folder that is a project
 * gets two answers, a reference put into the draft's words or its scenes dropped at the playhead
 * on track 0; plain media get a single import. Words and actions are paired in one list, from
 * which the buttons are drawn. Pressing an answer lets the question go and then acts, while Cancel
 * just lets it go.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { withTokens, writePillToken } from '../../composer/references/promptReference.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import type { AskedFolders } from './droppedFolders.ts';
import type { useShelf } from './useShelf.ts';

interface FolderQuestionProps {
  asked: AskedFolders;
  shelf: Pick<ReturnType<typeof useShelf>, 'letGo' | 'take'>;
}

/** What should come of a folder that was dropped: it may hold far more than the person thinks of. */
export function FolderQuestion({ asked: { film, mediaCount, name }, shelf }: FolderQuestionProps) {
  const { edits, path: project, player } = useFilm();
  // Order counts: the answer in first place is drawn solid, a later one as a line.
  const answers: [words: string, act: () => void][] = film
    ? [
        [
          'Use as reference',
          () => {
            const token = writePillToken({ t: 'project', path: film.path, name: film.name });
            draftOf(project).setState(({ words }) => ({ words: withTokens(words, [token]) }));
            focusComposer();
          },
        ],
        [
          'Import its scenes',
          () => void edits.onProjectSceneDrop(film.path, { start: player.playhead.time(), track: 0 }),
        ],
      ]
    : [['Import', shelf.take]];
  return (
    <div
      role="group"
      aria-label="Dropped folder"
      data-shelf-question
      className="mx-2.5 flex-none border-t border-line px-0.5 py-2 text-tool"
    >
      <p role="status" className="wrap-anywhere">
        {film
          ? `“${film.name}” is a Vantora project.`
          : `Import ${mediaCount} media ${mediaCount === 1 ? 'file' : 'files'} from “${name}”?`}
      </p>
      <div className="-ml-px flex flex-wrap gap-1 pt-1.5">
        {answers.map(([words, act], place) => (
          <Button
            key={words}
            kind={place === 0 ? 'solid' : 'line'}
            size="tool"
            onClick={() => {
              // Letting go first does not rob the project answers of their data, as they hold
              // `film` from this render.
              shelf.letGo();
              act();
            }}
          >
            {words}
          </Button>
        ))}
        <Button size="tool" onClick={shelf.letGo}>
          Cancel
        </Button>
      </div>
    </div>
  );
}
