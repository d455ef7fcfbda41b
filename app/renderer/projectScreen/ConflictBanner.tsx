import { Button } from '@vantora/kit/controls/Button.tsx';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';

/** A file changed outside while an edit was on its way. Both versions are whole; the person goes on from the one on disk. */
export function ConflictBanner() {
  const { settleConflict } = useFilm();
  const conflict = useFilmState((state) => state.conflict);
  if (!conflict) return null;
  return (
    <div
      role="alert"
      className="mx-2 mb-1 flex flex-none items-center gap-3 rounded-panel bg-waiting-soft px-3 py-1.5 text-tool text-waiting"
    >
      <span className="min-w-0 flex-1">
        {conflict.filePath} changed outside Studio. The edit was not written, so neither version was overwritten.
      </span>
      <Button size="tool" kind="line" onClick={settleConflict}>
        Reload file on disk
      </Button>
    </div>
  );
}
