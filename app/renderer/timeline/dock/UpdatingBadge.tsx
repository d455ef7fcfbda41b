import { useEffect, useState } from 'react';
import { useFilm } from '../../studio/FilmContext.ts';

/** Milliseconds: a film that is there sooner was never missing. */
const LATE = 400;

/** While files have changed and the film that shows them is still being loaded behind the old one. */
export function UpdatingBadge() {
  const { picture, store } = useFilm();
  const [updating, setUpdating] = useState(false);
  useEffect(() => {
    let timer = 0;
    const look = () => {
      if (!picture.isLoading() || timer) return;
      timer = window.setTimeout(() => {
        if (picture.isLoading()) setUpdating(true);
      }, LATE);
      picture.onceCurrent(() => {
        clearTimeout(timer);
        timer = 0;
        setUpdating(false);
      });
    };
    const stop = store.subscribe((now, before) => now.version !== before.version && look());
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, [picture, store]);
  if (!updating) return null;
  return (
    <span
      role="status"
      title="Updating the timeline…"
      className="mx-2 flex items-center text-ink-3 motion-safe:animate-pulse"
    >
      <span className="@max-[700px]:sr-only">Updating the timeline…</span>
      <i aria-hidden className="size-1.5 rounded-full bg-ink-3 @min-[700px]:hidden" />
    </span>
  );
}
