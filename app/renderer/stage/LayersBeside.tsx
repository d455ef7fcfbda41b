/*
 * Draws dashed outlines for layers that reach past the film's edges, but only while the pointer is
 * over the stage. Hovering switches on a subscription that fills the layer list; leaving ends it
 * and hides the outlines. What is already chosen is left out, and each remaining layer is turned
 * back upright, placed by `onScreen` and then rotated by its angle.
 */
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import type { Box, Size } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState, type CSSProperties } from 'react';
import { useFilm } from '../studio/FilmContext.ts';
import type { LayerTarget } from '../studio/layers/layerList.ts';
import { followOffCanvas } from '../studio/layers/offCanvas.ts';
import { BESIDE_FILM, layersBeside } from './beside.ts';
import { upright } from './usePlaces.ts';

interface LayersBesideProps {
  chosen: readonly Handle[];
  film: Size;
  onScreen: (box: Box) => CSSProperties;
}

/** Outlines what reaches over the film's edges: it can be taken hold of there, also when nothing of it is in the picture. */
export function LayersBeside({ chosen, film, onScreen }: LayersBesideProps) {
  const studio = useFilm();
  const area = useRef<HTMLDivElement>(null);
  const [isNear, setNear] = useState(false);
  const [layers, setLayers] = useState<LayerTarget[]>([]);
  useEffect(() => {
    // The enclosing stage element has to exist when this mounts: the overlay itself lets the
    // pointer through, so hovering is watched on the stage.
    const stage = area.current!.closest<HTMLElement>('[data-stage]')!;
    const look = () => setNear(stage.matches(':hover'));
    const ends = new AbortController();
    for (const name of ['pointerenter', 'pointerleave']) stage.addEventListener(name, look, { signal: ends.signal });
    // A pointer that already rests on the stage sends no enter event, so the state is read once by
    // hand.
    look();
    return () => ends.abort();
  }, []);
  // Asking for all layers costs too much for a playhead that is drawn along the timeline.
  useEffect(() => (isNear ? followOffCanvas(studio, setLayers) : undefined), [studio, isNear]);
  // The list from the last hover stays in state, so `isNear` is tested here as well. Handles are
  // compared by identity.
  const shown = isNear ? layersBeside(layers, film).filter(({ handle }) => !chosen.includes(handle)) : [];
  return (
    <div ref={area} className={`pointer-events-none absolute inset-0 ${BESIDE_FILM}`}>
      {shown.map((layer) => {
        const { angle = 0, rect } = upright(layer);
        return (
          <i
            key={layer.handle}
            data-layer-beside
            title={layer.label}
            className="pointer-events-auto absolute border border-dashed border-ink-3 hover:border-accent"
            style={{ ...onScreen(rect), rotate: `${angle}deg` }}
          />
        );
      })}
    </div>
  );
}
