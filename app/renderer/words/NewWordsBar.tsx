/*
 * Shows the passages a voice is speaking for this film and lets the person stop them. One is
 * quoted, several are counted, and the title holds them all, one to a line.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { SmallSpinner } from '@vantora/kit/marks/SmallSpinner.tsx';
import { useFilm } from '../studio/FilmContext.ts';
import { stopNewWords, useNewWords } from './newWords.ts';

/** While a voice speaks what the person has typed. */
export function NewWordsBar() {
  const { path } = useFilm();
  // Kept by the film's path; a film without an entry counts as having none.
  const said = useNewWords((films) => films[path]) ?? [];
  if (said.length === 0) return null;
  return (
    <div
      role="status"
      data-new-words
      className="mx-2.5 mt-1.5 mb-2 flex flex-none items-center gap-2 rounded-panel bg-hover py-2 pr-2 pl-3 text-tool"
    >
      <SmallSpinner size={14} />
      <span className="min-w-0 flex-1 truncate" title={said.join('\n')}>
        Speaking {said.length === 1 ? `“${said[0]}”` : `${said.length} passages`}
      </span>
      <Button kind="plain" size="tool" onClick={() => void stopNewWords(path)}>
        Stop
      </Button>
    </div>
  );
}
