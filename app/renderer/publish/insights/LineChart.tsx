/*
 * Draws a series as a filled line and lets the pointer or the keyboard pick one point to read out.
 * Points are turned into percentages of the frame, and the path, the marker, the label and the
 * ticks share those spots. The picked index is the sole state; follow and move set it, and leaving
 * or losing focus clears it.
 */
import { useId, useState, type KeyboardEvent, type PointerEvent } from 'react';

export interface ChartPoint {
  /** Said of the point that is pointed at. */
  label: string;
  value: number;
  readout: string;
  /** Stands below the chart. */
  tick?: string | undefined;
}

/** One line in ink. The pointer and the arrows read it. */
export function LineChart({ label, points, top }: { label: string; points: readonly ChartPoint[]; top?: number }) {
  const [picked, setPicked] = useState<number | null>(null);
  // A generated id keeps the description tied to its own chart when two stand on one page.
  const readout = useId();
  // The floor of 1 keeps the division below from being by zero when there are no points or all are
  // zero. A given top is used as it is, which fixes the scale whatever the values are.
  const most = top ?? Math.max(1, ...points.map(({ value }) => value));
  // Five points stand at 0, 25, 50, 75 and 100 across; a single one goes in the middle, as the
  // division would be by zero. Height uses 96 of the 100 units, so the largest value is at y 4,
  // zero at y 100, and half of the largest at y 52.
  const spots = points.map(({ value }, at) => ({
    x: points.length > 1 ? (at / (points.length - 1)) * 100 : 50,
    y: 100 - (value / most) * 96,
  }));
  const line = spots.map(({ x, y }) => `${x.toFixed(2)} ${y.toFixed(2)}`).join(' L');
  // An index past the end of a series that has become shorter gives undefined, and then no marker
  // is drawn.
  const point = picked === null ? undefined : points[picked];
  const spot = picked === null ? undefined : spots[picked];

  function follow({ clientX, currentTarget }: PointerEvent) {
    const { left, width } = currentTarget.getBoundingClientRect();
    const x = ((clientX - left) / width) * 100;
    // The nearest point wins, and the left one on a tie. With five points and the pointer at 30,
    // the distances are 30, 5, 20, 45 and 70, so index 1 is picked.
    const distances = spots.map((one) => Math.abs(one.x - x));
    setPicked(distances.indexOf(Math.min(...distances)));
  }
  function move(event: KeyboardEvent) {
    const last = points.length - 1;
    // With nothing picked, the left arrow starts at the last point and the right arrow at the
    // first. Both stop at the ends instead of going round.
    const to: Record<string, number | null> = {
      ArrowLeft: Math.max(0, (picked ?? last + 1) - 1),
      ArrowRight: Math.min(last, (picked ?? -1) + 1),
      Home: 0,
      End: last,
      Escape: null,
    };
    // Other keys pass through untouched, so Tab still moves the focus away.
    if (!(event.key in to)) return;
    event.preventDefault();
    setPicked(to[event.key]!);
  }
  return (
    <div className="text-micro text-ink-3">
      <span aria-hidden>{Math.round(most).toLocaleString()}</span>
      <div
        role="slider"
        tabIndex={0}
        aria-label={label}
        aria-valuemin={0}
        aria-valuemax={Math.max(0, points.length - 1)}
        aria-valuenow={picked ?? points.length - 1}
        aria-valuetext={point ? `${point.label}: ${point.readout}` : `${points.length} points`}
        aria-describedby={readout}
        onPointerMove={follow}
        onPointerLeave={() => setPicked(null)}
        onBlur={() => setPicked(null)}
        onKeyDown={move}
        className="relative mt-1 h-[150px] rounded-clip border-b border-line-strong outline-offset-4"
      >
        <svg
          aria-hidden
          viewBox="0 0 100 100"
          preserveAspectRatio="none"
          className="absolute inset-0 size-full overflow-visible"
        >
          <path d={`M0 100 L${line} L100 100 Z`} className="fill-hover" />
          <path
            d={`M${line}`}
            fill="none"
            stroke="currentColor"
            strokeWidth={2}
            strokeLinejoin="round"
            strokeLinecap="round"
            vectorEffect="non-scaling-stroke"
            className="text-ink"
          />
        </svg>
        {point && spot && (
          <>
            <i className="absolute inset-y-0 w-px bg-line-strong" style={{ left: `${spot.x}%` }} />
            <i
              className="absolute -mt-1 -ml-1 size-2 rounded-full bg-ink ring-2 ring-ground"
              style={{ left: `${spot.x}%`, top: `${spot.y}%` }}
            />
            <span
              className="absolute -top-7 rounded-clip bg-solid px-2 py-1 whitespace-nowrap text-on-solid"
              style={{ left: `${spot.x}%`, translate: spot.x > 70 ? '-100%' : spot.x < 30 ? '0' : '-50%' }}
            >
              {point.label} <b className="figures font-strong">{point.readout}</b>
            </span>
          </>
        )}
      </div>
      <span id={readout} className="sr-only">
        The arrow keys read the line.
      </span>
      <div aria-hidden className="relative mt-1.5 h-4">
        {points.map(
          ({ tick }, at) =>
            tick !== undefined && (
              <span
                key={at}
                className="absolute whitespace-nowrap"
                style={{
                  left: `${spots[at]!.x}%`,
                  translate: at === 0 ? '0' : at === points.length - 1 ? '-100%' : '-50%',
                }}
              >
                {tick}
              </span>
            ),
        )}
      </div>
    </div>
  );
}
