/*
 * Shows one file from the shelf over the film. The file lies in a small store outside the
 * component, so showShelfItem can be called from anywhere; the component draws what is in it by
 * its kind and empties it again when the person turns to something else.
 */
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { create } from 'zustand';
import { useFilm } from '../studio/FilmContext.ts';
import { useFileAddress } from '../studio/frameToken.ts';
import { SoundWave } from '../timeline/view/SoundWave.tsx';

interface ShelfItem {
  kind: 'video' | 'image' | 'audio';
  path: ProjectPath;
  name: string;
}

/**
 * Holds a single item: showing another replaces it, and null means that nothing is shown.
 */
const useShelfItem = create<{ item: ShelfItem | null }>(() => ({ item: null }));
export const showShelfItem = (item: ShelfItem | null): void => useShelfItem.setState({ item });

/** A look at one file in the film's place, until the next press, Escape, or the film plays. */
export function ShelfItemPreview() {
  const { id, player } = useFilm();
  const item = useShelfItem((state) => state.item);
  const addressOf = useFileAddress(id);

  useEffect(() => {
    if (!item) return;
    const shown = new AbortController();
    // Listening in the capture phase on the window hears a press or a key before an element in the
    // page can stop it.
    const options = { signal: shown.signal, capture: true };
    addEventListener('pointerdown', () => showShelfItem(null), options);
    addEventListener(
      'keydown',
      (event) => {
        if (event.key !== 'Escape') return;
        event.preventDefault();
        showShelfItem(null);
      },
      options,
    );
    // Only the step from standing to playing closes it. A film that was playing already when the
    // item came does not.
    const stop = player.store.subscribe(({ playing }, before) => playing && !before.playing && showShelfItem(null));
    return () => {
      // One abort takes both listeners off; the player's subscription has to be ended by itself.
      shown.abort();
      stop();
    };
  }, [item, player]);
  // The store outlives the component, so without this the old item would be back when the stage is
  // mounted again.
  useEffect(() => () => showShelfItem(null), []);

  // Has to stay below the hooks, which must run in the same order whether or not there is an item.
  if (!item) return null;
  const { kind, path, name } = item;
  const whole = 'absolute inset-0 size-full object-contain';
  return (
    <div
      role="img"
      aria-label={`${name}, shown on the preview`}
      data-shelf-preview={kind}
      data-closes-on-escape="anywhere"
      className="absolute inset-0 z-5 grid place-items-center bg-stage"
    >
      {kind === 'video' && <video src={addressOf(path)} autoPlay muted loop playsInline className={whole} />}
      {kind === 'image' && <img src={addressOf(path)} alt="" className={whole} />}
      {kind === 'audio' && (
        <span className="h-1/3 w-4/5 text-accent">
          <SoundWave projectId={id} path={path} />
        </span>
      )}
      <span className="absolute bottom-2 left-2 max-w-[80%] truncate rounded-pill bg-scrim-film px-2.5 py-1 text-micro text-film">
        {name}
      </span>
    </div>
  );
}
