/*
 * Shows up to three clips as floating tiles that play beside the prompt. `openClip` can be called
 * from outside React because the tiles live in a module-level store, which `PillViewer` draws
 * from. Tiles leave by their own button, by Escape, or all together when the project switches.
 * Asking for a clip that is already open raises its `pulse`, which makes its tile move briefly
 * instead of adding a second one.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { useEffect, useRef } from 'react';
import { create } from 'zustand';
import { onProjectSwitch } from '../../frame/project/projectSession.ts';
import { PreparingSign } from '../../media/PreparingSign.tsx';
import { usePlayableVideo } from '../../media/playableVideo.ts';
import type { Idea } from '../../frame/hosts/hosts.ts';

/** `pulse` counts how often it was asked for while it was open. */
type Tile = Idea & { pulse: number };

/**
 * The limit on open tiles: opening a fourth drops the one that was opened first.
 */
const MOST = 3;
const useTiles = create<{ tiles: Tile[] }>(() => ({ tiles: [] }));

/** Plays the clip of a pill beside the words. */
export function openClip(idea: Idea): void {
  // Tiles are matched by `key`. With A, B and C open, asking for B leaves the order alone and
  // takes its pulse from 0 to 1, while asking for D gives B, C, D.
  useTiles.setState(({ tiles }) => ({
    tiles: tiles.some(({ key }) => key === idea.key)
      ? tiles.map((tile) => (tile.key === idea.key ? { ...tile, pulse: tile.pulse + 1 } : tile))
      : [...tiles, { ...idea, pulse: 0 }].slice(-MOST),
  }));
}

/**
 * Takes a function of the current tiles, so a long-lived listener works on what is open now and
 * not on what was open when it was registered.
 */
const keep = (change: (tiles: Tile[]) => Tile[]) => useTiles.setState(({ tiles }) => ({ tiles: change(tiles) }));

export function PillViewer() {
  const tiles = useTiles((state) => state.tiles);
  const isOpen = tiles.length > 0;
  // It depends on `isOpen` and not on the tiles: the listeners are set when the first tile opens,
  // stay while others come and go, and are removed with the last.
  useEffect(() => {
    if (!isOpen) return;
    const press = (event: KeyboardEvent) => {
      // An Escape that something else has already handled closes no tile.
      if (event.key !== 'Escape' || event.defaultPrevented) return;
      event.preventDefault();
      event.stopPropagation();
      // Each press closes the tile opened last, so three tiles take three presses. A pulse does
      // not change whose turn it is.
      keep((all) => all.slice(0, -1));
    };
    document.addEventListener('keydown', press);
    const stop = onProjectSwitch(() => keep(() => []));
    return () => {
      document.removeEventListener('keydown', press);
      stop();
    };
  }, [isOpen]);
  if (!isOpen) return null;
  return (
    <section
      aria-label="Open clip"
      data-pill-viewer
      className="pointer-events-none fixed top-14 right-4 left-[min(620px,45vw)] z-(--layer-floating) flex items-start justify-end gap-2"
    >
      {tiles.map((tile) => (
        <ClipTile key={tile.key} tile={tile} onClose={() => keep((all) => all.filter(({ key }) => key !== tile.key))} />
      ))}
    </section>
  );
}

/**
 * With reduced motion the clip neither starts nor loops by itself and gets controls instead. The
 * failure text appears only when there is no still picture to show.
 */
function ClipTile({ onClose, tile: { clip, details, key, name, pulse, still } }: { tile: Tile; onClose: () => void }) {
  const element = useRef<HTMLElement>(null);
  const calm = useReducedMotion();
  const { hasFailed, video, isPreparing } = usePlayableVideo(clip);
  useEffect(() => {
    // A new tile has pulse 0 and skips this. Later requests fade it under reduced motion and
    // otherwise swell it by 3 percent, over 240 ms.
    if (pulse > 0) element.current!.animate(calm ? { opacity: [0.5, 1] } : { scale: [1, 1.03, 1] }, 240);
  }, [calm, pulse]);
  return (
    <figure
      ref={element}
      data-pill-viewer-tile={key}
      className="pointer-events-auto relative w-fit max-w-[420px] min-w-0 rounded-panel bg-raised p-1.5 text-tool shadow-pop transition-opacity starting:opacity-0"
    >
      <video
        muted
        playsInline
        preload="auto"
        autoPlay={!calm}
        loop={!calm}
        controls={calm}
        {...video}
        poster={still ?? video.poster}
        className="max-h-[50vh] w-full rounded-clip bg-sunk"
      />
      {isPreparing && <PreparingSign />}
      {hasFailed && !still && (
        <p role="status" className="absolute inset-x-1.5 top-1.5 p-3 text-ink-2">
          This clip can’t be played now.
        </p>
      )}
      <figcaption className="flex items-center gap-2 pt-1 pl-1">
        <b className="min-w-0 truncate font-strong">{name}</b>
        <span className="figures flex-1 whitespace-nowrap text-ink-3">{details}</span>
        <IconButton size="tool" label={`Close ${name}`} hint={false} onClick={onClose}>
          <Icon name="close" size={13} />
        </IconButton>
      </figcaption>
    </figure>
  );
}
