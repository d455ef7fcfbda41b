/*
 * Shows a picture that can be zoomed and moved, with marks laid over it. The zoom's store holds
 * scale and position; the component draws them as one CSS transform, shared by picture and marks.
 * Buttons and keys call the zoom directly, while `zoomByHand` turns wheel and pointer events on
 * the area into the same calls. The zoom learns the picture's size on load and the area's from a
 * `ResizeObserver`.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { StillMark } from '@vantora/studio-contracts/stage/stageMark.ts';
import { useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { StillMarks } from '../../composer/comments/StillMarks.tsx';
import { useViewerKeys } from '../viewerKeys.ts';
import { createPictureZoom, type PictureZoom } from './pictureZoom.ts';
import { Room } from './Room.tsx';
import type { ViewedFile } from './viewedFile.ts';

/**
 * 0.8 × 1.25 is 1, so a step out undoes a step in.
 */
const [FARTHER, NEARER] = [0.8, 1.25];

interface PictureViewProps extends Pick<ViewedFile, 'address' | 'name'> {
  marks?: readonly StillMark[] | undefined;
}

/** A picture that comes nearer by wheel, pinch, double click and keys, and is moved by the hand. */
export function PictureView({ address, marks = [], name }: PictureViewProps) {
  // The function itself is passed, so React calls it once and the zoom stays the same through
  // later renders.
  const [zoom] = useState(createPictureZoom);
  const { canPan, isTall, left, scale, top } = useStore(zoom.store);
  const [state, setState] = useState<'loading' | 'there' | 'failed'>('loading');
  /** Given to the picture itself too: a drawing without a size of its own would have none in a box that has none. */
  const [size, setSize] = useState<{ width: number; height: number }>();
  const area = useRef<HTMLDivElement>(null);
  const [farther, nearer] = [() => zoom.zoomAt(FARTHER), () => zoom.zoomAt(NEARER)];
  // "=" is there because on many keyboards "+" shares its key and would need Shift.
  useViewerKeys({ '-': farther, '+': nearer, '=': nearer, z: () => zoom.toggle() });
  // The area is rendered in every state, failed too, so the ref is set here. The returned stop is
  // the effect's cleanup.
  useEffect(() => zoomByHand(area.current!, zoom), [zoom]);

  return (
    <Room>
      <div
        ref={area}
        data-viewer-zoom
        data-pan={canPan ? '' : undefined}
        className="relative m-3 mb-0 min-h-0 flex-1 touch-none overflow-hidden data-pan:cursor-grab data-pan:active:cursor-grabbing"
      >
        {state === 'failed' ? (
          <p role="alert" className="grid size-full place-items-center text-read">
            The picture could not load
          </p>
        ) : (
          <div
            data-viewer-picture
            data-ready={state === 'there' ? '' : undefined}
            className="absolute top-0 left-0 w-max origin-top-left not-data-ready:invisible"
            style={{ transform: `translate(${left}px, ${top}px) scale(${scale})` }}
          >
            <img
              src={address}
              alt={name}
              draggable={false}
              style={size}
              className="max-w-none select-none"
              onLoad={({ currentTarget: { naturalHeight, naturalWidth } }) => {
                // A drawing without its own size can report 0, which would leave nothing to scale.
                // 300 by 150 is the browsers' usual size for such content.
                const own = { width: naturalWidth || 300, height: naturalHeight || 150 };
                setSize(own);
                zoom.loaded(own);
                // Last, since the picture is invisible until then: it should not be seen before it
                // has a size and the zoom knows it.
                setState('there');
              }}
              onError={() => setState('failed')}
            />
            <StillMarks marks={marks} scale={scale} />
          </div>
        )}
      </div>
      <div role="toolbar" aria-label="Zoom" className="flex h-11 flex-none items-center gap-0.5 px-2.5">
        <IconButton label="Zoom out" shortcut="-" onClick={farther}>
          <Icon name="minus" />
        </IconButton>
        <Button
          data-viewer-zoom-label
          aria-label="Fit or actual size"
          title="Fit or actual size (Z)"
          className="figures w-14"
          onClick={() => zoom.toggle()}
        >
          {Math.round(scale * 100)}%
        </Button>
        <IconButton label="Zoom in" shortcut="+" onClick={nearer}>
          <Icon name="plus" />
        </IconButton>
        <p className="ml-auto truncate pr-1 text-ink-3">
          {isTall ? 'Scroll to read · double-click for actual size' : 'Double-click or pinch to zoom'}
        </p>
      </div>
    </Room>
  );
}

/** Wheel, pinch, drag and double click on the picture's area. Answers the stop. */
function zoomByHand(area: HTMLElement, zoom: PictureZoom): () => void {
  const over = new AbortController();
  const { signal } = over;
  // From window to area coordinates: a pointer at 400, 300 over an area that begins at 100, 50 is
  // at 300, 250.
  const placeIn = ({ clientX, clientY }: MouseEvent) => {
    const { left, top } = area.getBoundingClientRect();
    return [clientX - left, clientY - top] as const;
  };
  area.addEventListener(
    'wheel',
    (event) => {
      // Keeps the page from scrolling or zooming itself. This works only because the listener is
      // registered with `passive: false`. For a pinch the exponent makes steps reversible: a
      // `deltaY` of -10 gives about 1.105, +10 about 0.905, together 1.
      event.preventDefault();
      // A pinch on a trackpad arrives as a wheel with Control.
      if (event.ctrlKey || event.metaKey) zoom.zoomAt(Math.exp(-0.01 * event.deltaY), ...placeIn(event));
      else zoom.pan(event.deltaX, event.deltaY);
    },
    { passive: false, signal },
  );
  let last: readonly [number, number] | undefined;
  area.addEventListener(
    'pointerdown',
    (event) => {
      // Reads `data-pan` from the element, because these listeners are installed once and would
      // not see a later `canPan`.
      if (event.button !== 0 || area.dataset.pan === undefined) return;
      last = placeIn(event);
      // Capture brings the moves here even when the pointer leaves the area, and its loss is what
      // ends the drag below.
      area.setPointerCapture(event.pointerId);
    },
    { signal },
  );
  area.addEventListener(
    'pointermove',
    (event) => {
      if (!last) return;
      const now = placeIn(event);
      // Old minus new, as `pan` takes scroll distances like the wheel's: a hand going from 100 to
      // 110 gives -10.
      zoom.pan(last[0] - now[0], last[1] - now[1]);
      last = now;
    },
    { signal },
  );
  area.addEventListener('lostpointercapture', () => (last = undefined), { signal });
  area.addEventListener('dblclick', (event) => zoom.toggle(...placeIn(event)), { signal });
  // The observer also reports once when observing begins, which gives the zoom its first area
  // size.
  const observer = new ResizeObserver(() => zoom.resized({ width: area.clientWidth, height: area.clientHeight }));
  observer.observe(area);
  return () => {
    // All the listeners above share this signal, so one abort removes them; the observer has to be
    // stopped by itself.
    over.abort();
    observer.disconnect();
  };
}
