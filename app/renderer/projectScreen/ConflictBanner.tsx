import { Button } from '@vantora/kit/controls/Button.tsx';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';

/** Edits are not saved: a file changed outside while one was on its way, or none gets through. The person goes on from the disk. */
export function ConflictBanner() {
  const { settleConflict } = useFilm();
  const conflict = useFilmState((state) => state.conflict);
  const paused = useFilmState((state) => state.savePaused);
  if (!conflict && paused === null) return null;
  return (
    <div
      role="alert"
      className="mx-2 mb-1 flex flex-none items-center gap-3 rounded-panel bg-waiting-soft px-3 py-1.5 text-tool text-waiting"
    >
      <span className="min-w-0 flex-1">
        {conflict
          ? `${conflict.filePath} changed outside Studio. The edit was not written, so neither version was overwritten.`
          : paused}
      </span>
      <Button size="tool" kind="line" onClick={settleConflict}>
        {conflict ? 'Reload file on disk' : 'Try again'}
      </Button>
    </div>
  );
}
