/*
 * Offers a clip's speed ramps as a row of tiles, each with a small drawing of its speeds. The
 * drawings come from the same table as the ids, and pressing a tile that is not set yet saves its
 * id on the clip through the film's quick edits.
 */
import { SPEED_RAMPS } from '@vantora/core/lanes/speedRamps.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { useFlag } from '../frame/flags.ts';
import { useFilm } from '../studio/FilmContext.ts';

/**
 * A null id takes the ramp away. Its two equal speeds draw a level line at 9, half the height of
 * the box.
 */
const tiles = [
  { id: null, label: 'No ramp', speeds: [2, 2] },
  ...Object.entries(SPEED_RAMPS).map(([id, ramp]) => ({ id, ...ramp })),
];

/** Speeds from one to four as a soft line in a box of 28 by 18. */
function lineOf(speeds: readonly number[]): string {
  // The scale is logarithmic, so each doubling climbs equally: speed 1 lies at 15, 2 at 9, 4 at 3.
  // Across, the points spread from 2 to 26. At least two speeds are needed, or the division is by
  // zero.
  const points = speeds.map((speed, at) => ({
    x: 2 + (24 * at) / (speeds.length - 1),
    y: 15 - 6 * Math.log2(speed),
  }));
  return points
    .map(({ x, y }, at) => {
      const before = points[at - 1];
      // Both control points stand halfway between two points, each at the height of its own end,
      // so the curve is level where it passes a point.
      const middle = before && (before.x + x) / 2;
      return before ? `C${middle} ${before.y} ${middle} ${y} ${x} ${y}` : `M${x} ${y}`;
    })
    .join('');
}

/** Ready shapes for a clip's speed. One that is set can be taken away by everybody. */
export function SpeedRamps({ clip }: { clip: TimelineElement }) {
  const { quickEdit } = useFilm().edits;
  const isOffered = useFlag('desktop-pro-editor');
  // A clip without the field counts as one with no ramp, which marks the first tile as pressed.
  const { speedRamp = null } = clip;
  if (!isOffered && speedRamp === null) return null;
  return (
    <>
      <div role="group" aria-label="Speed ramp" className="-mx-1.5 grid grid-cols-5 gap-0.5">
        {tiles.map(({ id, label, speeds }) => (
          <button
            key={label}
            type="button"
            aria-pressed={speedRamp === id}
            className="grid justify-items-center gap-[3px] rounded-control pt-[7px] pb-[5px] text-micro whitespace-nowrap text-ink-2 hover:bg-hover aria-pressed:bg-chosen aria-pressed:text-ink"
            onClick={() => speedRamp !== id && void quickEdit.saveRamp(clip, id)}
          >
            <svg viewBox="0 0 28 18" width="28" height="18" aria-hidden>
              <path d={lineOf(speeds)} className="fill-none stroke-current stroke-[1.75]" strokeLinecap="round" />
            </svg>
            {label}
          </button>
        ))}
      </div>
      {speedRamp === 'custom' && (
        <p className="text-micro text-ink-3">This clip’s speed is drawn in its lane. Another ramp takes its place.</p>
      )}
    </>
  );
}
