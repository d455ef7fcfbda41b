import { useEffect } from 'react';
import type { Film } from './useFilm.ts';

const stepSeconds = 5;

/** Space plays, the arrows go through the film, N writes at this moment. Who types or works with a control keeps their keys. */
export function useFilmKeys(film: Film, write: () => unknown): void {
  useEffect(() => {
    function press(event: KeyboardEvent) {
      const target = event.target as HTMLElement;
      const isBusy = target.closest('input, textarea, [role="menu"], [role="dialog"]');
      if (isBusy || event.ctrlKey || event.metaKey || event.altKey) return;
      const by = event.shiftKey ? 1 / 25 : stepSeconds;
      if (event.key === ' ' && !target.closest('button')) film.toggle();
      else if (event.key === 'ArrowLeft') film.seek(film.time() - by);
      else if (event.key === 'ArrowRight') film.seek(film.time() + by);
      else if (event.key === 'n') write();
      else return;
      event.preventDefault();
    }
    addEventListener('keydown', press);
    return () => removeEventListener('keydown', press);
  }, [film, write]);
}
