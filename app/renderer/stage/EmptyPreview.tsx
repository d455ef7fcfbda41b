import { useEffect, useState } from 'react';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/** A film that has nothing in it yet is a black box: here it says how to begin. Media can be dropped on it. */
export function EmptyPreview() {
  const { player } = useFilm();
  const atWork = useFilmState((state) => state.atWork);
  const noClips = useStudio(({ elements, timelineReady }) => timelineReady && elements.length === 0);
  const [blank, setBlank] = useState(false);

  useEffect(() => {
    if (!noClips) return;
    let late = false;
    // Not all that a page shows is a clip.
    const look = async () => {
      const layers = await player.link()?.request('layers');
      if (!late) setBlank(layers?.length === 0);
    };
    void look();
    const stop = player.on('changed', () => void look());
    return () => {
      late = true;
      stop();
    };
  }, [noClips, player]);

  if (!noClips || !blank || atWork) return null;
  return (
    <div
      data-preview="empty"
      data-drop-zone="preview"
      className="pointer-events-none absolute inset-0 z-1 grid place-content-center px-6 text-center"
    >
      {/* The film's ground can be of any colour. */}
      <div className="grid justify-items-center gap-1.5 rounded-panel bg-scrim-film px-5 py-4 text-film">
        <b className="cut-wide text-title">Nothing to preview yet</b>
        <p className="text-read">Ask for a first scene, or drop pictures, videos and sounds here.</p>
      </div>
    </div>
  );
}
