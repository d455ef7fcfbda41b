/*
 * Sets a numbered button for each moment above the film strip, at the place where the moment
 * begins. placeMarkers turns the starts and the measured width into a left edge and a room for
 * each; a Marker then measures its own name and widens on hover or focus if the name does not fit.
 * Hovering and picking are only reported upwards by index.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useLayoutEffect, useRef, useState } from 'react';
import { useWidth } from '../../frame/useWidth.ts';
import { placeMarkers, type Cut } from './cut.ts';

interface CutMarkersProps {
  moments: readonly Cut[];
  duration: Seconds;
  cut: Cut;
  /** They step back while the cut is dragged. */
  quiet: boolean;
  /**
   * Null once the pointer or the focus has left.
   */
  onHover: (index: number | null) => void;
  onPick: (index: number) => void;
}

/** Keys for the first ones. */
const MOST_KEYS = 9;

/** The moments of a video, each where it begins. */
export function CutMarkers({ cut, duration, moments, onHover, onPick, quiet }: CutMarkersProps) {
  const strip = useRef<HTMLDivElement>(null);
  const width = useWidth(strip);
  // Starts are given as shares of the video: 30 seconds of 120 is 0.25. Until the strip has been
  // measured its width is 0 and no marker is drawn.
  const places = placeMarkers(
    moments.map(({ from }) => from / duration),
    width,
  );
  // While quiet the strip is only transparent and keeps its height, so nothing below it jumps
  // during a drag.
  return (
    <div
      ref={strip}
      role="group"
      aria-label="Moments"
      className={`relative h-tool transition-opacity ${quiet ? 'pointer-events-none opacity-0' : ''}`}
    >
      {width > 0 &&
        moments.map(({ rank, title }, index) => (
          <Marker
            // Two moments may have the same name.
            key={index}
            index={index}
            title={title}
            isActive={cut.rank === rank}
            place={places[index]!}
            stripWidth={width}
            onHover={onHover}
            onPick={onPick}
          />
        ))}
    </div>
  );
}

interface MarkerProps extends Pick<CutMarkersProps, 'onHover' | 'onPick'> {
  index: number;
  title: string;
  isActive: boolean;
  place: ReturnType<typeof placeMarkers>[number];
  stripWidth: number;
}

function Marker({ index, isActive, onHover, onPick, place, stripWidth, title }: MarkerProps) {
  const name = useRef<HTMLSpanElement>(null);
  // The width in pixels that the whole name needs, or null when it fits.
  const [full, setFull] = useState<number | null>(null);
  const { left, room } = place;
  // Runs before the browser paints, so the cut-off state is not seen to change.
  useLayoutEffect(() => {
    const { clientWidth, parentElement, scrollWidth } = name.current!;
    // All of the button but the name, plus the full text and a pixel for rounding: a button of 60
    // with 30 for a text of 70 wants 101.
    const wanted = parentElement!.clientWidth - clientWidth + scrollWidth + 1;
    setFull(scrollWidth > clientWidth || wanted > room + 1 ? wanted : null);
  }, [room, title]);
  // Pulls a widened marker back inside the strip: at 540 of 600 with a full width of 101 it moves
  // by -41.
  const shift = full === null ? 0 : Math.min(0, stripWidth - left - full);
  // The shortcut is only announced here; the dialog listens for the digits.
  return (
    <button
      type="button"
      aria-label={title}
      aria-current={isActive || undefined}
      aria-keyshortcuts={index < MOST_KEYS ? String(index + 1) : undefined}
      data-truncated={full === null ? undefined : ''}
      onPointerEnter={() => onHover(index)}
      onPointerLeave={() => onHover(null)}
      onFocus={() => onHover(index)}
      onBlur={() => onHover(null)}
      onClick={() => onPick(index)}
      className="absolute top-0 flex h-5 items-center gap-1 overflow-hidden rounded-clip px-1.5 text-micro text-ink-2 transition-colors hover:z-1 hover:bg-raised hover:text-ink focus-visible:z-1 focus-visible:bg-raised aria-[current]:bg-chosen aria-[current]:text-ink data-truncated:hover:w-(--full)! data-truncated:hover:translate-x-(--shift) data-truncated:focus-visible:w-(--full)! data-truncated:focus-visible:translate-x-(--shift)"
      style={{ left, width: room, '--full': `${full}px`, '--shift': `${shift}px` } as React.CSSProperties}
    >
      <span className="figures flex-none font-strong">{index + 1}</span>
      <span ref={name} className="min-w-0 flex-1 overflow-hidden text-left whitespace-nowrap">
        {title}
      </span>
    </button>
  );
}
