/*
 * Warns across the page that the project is gone and saving has stopped, with a way home where
 * there is one.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useFilmState } from '../studio/FilmContext.ts';

/** Without `onBack` nothing leads out of the page. */
export function GoneStrip({ onBack }: { onBack: (() => void) | undefined }) {
  // Null while the project is there; otherwise the sentence that opens the warning.
  const gone = useFilmState((state) => state.gone);
  if (gone === null) return null;
  return (
    <div
      role="alert"
      className="project-gone-strip mx-2 mb-1 flex flex-none items-center gap-3 rounded-panel bg-waiting-soft px-3 py-1.5 text-tool text-waiting"
    >
      <span className="min-w-0 flex-1">{gone} Nothing more is saved here.</span>
      {onBack && (
        <Button size="tool" kind="solid" onClick={onBack}>
          Back to Home
        </Button>
      )}
    </div>
  );
}
