/*
 * Shows one video, image or sound over the film's stage. The item lives in a module-wide store, so
 * any code can open or close the preview through `showShelfItem` without passing props. While an
 * item is set, an effect pauses the film and waits for the press, key or playback that sets the
 * store back to null. Videos and sounds get components of their own, which keeps their hooks out
 * of the other kinds.
 */
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { create } from 'zustand';
import { ClipTabControls } from '../studio/tabs/ClipTabControls.tsx';
import { createClipTabPlayer } from '../studio/tabs/clipTabPlayer.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { useFileAddress } from '../studio/frameToken.ts';
import { usePlayableVideo } from './playableVideo.ts';
import { PreparingSign } from './PreparingSign.tsx';
import { SoundWave } from './SoundWave.tsx';

interface ShelfItem {
  kind: 'video' | 'image' | 'audio';
  path: ProjectPath;
  name: string;
}

const useShelfItem = create<{ item: ShelfItem | null }>(() => ({ item: null }));
export const showShelfItem = (item: ShelfItem | null): void => useShelfItem.setState({ item });

/** A look at one file in the film's place, until the next press, Escape, or the film plays. */
export function ShelfItemPreview() {
  const { id, player } = useFilm();
  const item = useShelfItem((state) => state.item);
  const addressOf = useFileAddress(id);

  useEffect(() => {
    if (!item) return;
    player.pause();
    // One signal takes both window listeners off together. With `capture` they run before handlers
    // further down, so an element that stops the event cannot keep the preview open.
    const shown = new AbortController();
    const options = { signal: shown.signal, capture: true };
    // Presses inside the sound bar are let through: `closest` finds the bar and the `||` ends
    // there. Otherwise pressing its controls would close the sound being played.
    addEventListener(
      'pointerdown',
      ({ target }) => (target as Element).closest('[data-sound-bar]') || showShelfItem(null),
      options,
    );
    addEventListener(
      'keydown',
      (event) => {
        if (event.key !== 'Escape') return;
        event.preventDefault();
        showShelfItem(null);
      },
      options,
    );
    // Only the step from not playing to playing closes the preview. Other changes in the player's
    // store, such as one where `playing` was already true, leave it open.
    const stop = player.store.subscribe(({ playing }, before) => playing && !before.playing && showShelfItem(null));
    return () => {
      shown.abort();
      stop();
    };
  }, [item, player]);
  // The store outlives this component, so without this a later mount would open with the old item
  // still showing.
  useEffect(() => () => showShelfItem(null), []);

  // Must stay below the hooks, since React needs them called in the same order whether or not
  // there is an item.
  if (!item) return null;
  const { kind, path, name } = item;
  const whole = 'absolute inset-0 size-full object-contain';
  return (
    <div
      role={kind === 'audio' ? 'group' : 'img'}
      aria-label={`${name}, shown on the preview`}
      data-shelf-preview={kind}
      data-closes-on-escape="anywhere"
      className="absolute inset-0 z-5 grid place-items-center bg-stage"
    >
      {kind === 'video' && <ShelfVideo src={addressOf(path)} className={whole} />}
      {kind === 'image' && <img src={addressOf(path)} alt="" className={whole} />}
      {kind === 'audio' && (
        <div className="flex h-1/2 w-4/5 flex-col gap-3">
          <span className="min-h-0 flex-1 text-accent">
            <SoundWave projectId={id} path={path} />
          </span>
          <SoundBar key={path} src={addressOf(path)} />
        </div>
      )}
      <span className="absolute bottom-2 left-2 max-w-[80%] truncate rounded-pill bg-scrim-film px-2.5 py-1 text-micro text-film">
        {name}
      </span>
    </div>
  );
}

/**
 * `src` is undefined until a playable address is known. Muted, because browsers commonly refuse to
 * start a video with sound by itself.
 */
function ShelfVideo({ className, src }: { className: string; src: string | undefined }) {
  const { video, isPreparing } = usePlayableVideo(src);
  return (
    <>
      <video {...video} autoPlay muted loop playsInline className={className} />
      {isPreparing && <PreparingSign />}
    </>
  );
}

/** A wave does not tell what a sound is like. */
function SoundBar({ src }: { src: string | undefined }) {
  // The function is passed uncalled, so React makes one player per mount. The `key={path}` at the
  // call site remounts the bar for another file, which gives that file a fresh player.
  const [player] = useState(createClipTabPlayer);
  return (
    <div data-sound-bar>
      <audio src={src} onLoadedMetadata={({ currentTarget }) => player.join(currentTarget)} />
      <ClipTabControls player={player} of="Sound" />
    </div>
  );
}
