/*
 * Shows the film's savePaused text as an alert with a button that calls resumeSaves. The row stays
 * until that state is null again; the press itself does not hide it.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';

/** Edits are not saved for now: none gets through. */
export function SavePausedBanner() {
  const { resumeSaves } = useFilm();
  const paused = useFilmState((state) => state.savePaused);
  if (paused === null) return null;
  return (
    <div
      role="alert"
      className="mx-2 mb-1 flex flex-none items-center gap-3 rounded-panel bg-waiting-soft px-3 py-1.5 text-tool text-waiting"
    >
      <span className="min-w-0 flex-1">{paused}</span>
      <Button size="tool" kind="line" onClick={resumeSaves}>
        Try again
      </Button>
    </div>
  );
}
