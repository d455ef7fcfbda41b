/*
 * Draws the frame around what is chosen on the stage and the handles on it, and reports presses on
 * them without moving anything itself. A press goes to onGrip with its kind and with the corner or
 * side as a pair of signs; the caller runs the gesture and passes new numbers back in. The frame
 * lets presses through to what is under it, and its handles take them.
 */
import type { CSSProperties, PointerEvent } from 'react';
import type { Grip } from './stageGestures.ts';

interface SelectionBoxProps {
  /** Screen pixels, from the film's corner. */
  left: number;
  top: number;
  width: number;
  height: number;
  /**
   * Degrees, clockwise about the middle. The four numbers above are those of the box before it is
   * turned.
   */
  angle: number;
  /** What a crop leaves of it. */
  kept?: CSSProperties | undefined;
  /** Null: it lies around several things, which are moved alone. */
  onGrip: ((kind: 'size' | 'turn', grip: Grip, press: PointerEvent<Element>) => void) | null;
}

/**
 * Signs from the box's middle, with y growing downwards: x -1 and y -1 is the top left corner.
 */
const corners: Grip[] = [
  { x: -1, y: -1 },
  { x: 1, y: -1 },
  { x: -1, y: 1 },
  { x: 1, y: 1 },
];
/**
 * One of the two is zero here, so a non-zero x tells the left and right sides from the top and
 * bottom.
 */
const sides: Grip[] = [
  { x: 0, y: -1 },
  { x: 1, y: 0 },
  { x: 0, y: 1 },
  { x: -1, y: 0 },
];
/** A shorter side has no room for a handle between its corners. Screen pixels. */
const SHORTEST_SIDE = 44;
/**
 * One for each eighth of a turn; opposite directions share theirs, hence four. The right side of
 * an upright box gives 0, ew-resize; turned by 90 degrees it gives 2, ns-resize. The top side
 * comes to -2, which the added 4 brings back to 2.
 */
const cursors = ['ew-resize', 'nwse-resize', 'ns-resize', 'nesw-resize'];
/** As the hand goes, however the box is turned. */
const cursorOf = ({ x, y }: Grip, angle: number) =>
  cursors[((Math.round(((Math.atan2(y, x) * 180) / Math.PI + angle) / 45) % 4) + 4) % 4];
/**
 * From a sign to a place along the box: -1 is 0%, 0 is 50%, 1 is 100%.
 */
const at = (side: number) => `${((side + 1) / 2) * 100}%`;

/** The chosen thing's box. Its corners size it; just outside of them the hand turns it. */
export function SelectionBox({ left, top, width, height, angle, kept, onGrip }: SelectionBoxProps) {
  return (
    <div
      data-stage-selection
      className="pointer-events-none absolute shadow-[0_0_0_1.5px_var(--accent),0_0_0_2.5px_rgb(0_0_0/0.24),inset_0_0_0_1px_rgb(0_0_0/0.18)]"
      style={{ left, top, width, height, rotate: `${angle}deg` }}
    >
      {kept && <i data-stage-kept className="absolute outline-[1.5px] outline-accent outline-dashed" style={kept} />}
      {onGrip && <Grips width={width} height={height} angle={angle} onGrip={onGrip} />}
    </div>
  );
}

type GripsProps = Pick<SelectionBoxProps, 'width' | 'height' | 'angle'> & {
  onGrip: NonNullable<SelectionBoxProps['onGrip']>;
};

/**
 * The order matters, as later handles lie on top. The wide turning areas come first and sit 8
 * pixels further out; the small corner handles come last and cover their inner part, so that
 * pressing a corner sizes the box and pressing just beyond it turns it.
 */
function Grips({ width, height, angle, onGrip }: GripsProps) {
  return (
    <>
      {corners.map((grip) => (
        <span
          key={`${grip.x} ${grip.y}`}
          className="pointer-events-auto absolute size-9 -translate-x-1/2 -translate-y-1/2 cursor-grab touch-none"
          data-stage-turn
          style={{ left: `calc(${at(grip.x)} + ${grip.x * 8}px)`, top: `calc(${at(grip.y)} + ${grip.y * 8}px)` }}
          onPointerDown={(press) => onGrip('turn', grip, press)}
        />
      ))}
      {sides.map((grip) => {
        // The left and right sides run along the height. A side of 44 pixels gets a handle 16
        // long, one of 60 or more gets 32, which leaves the corners free.
        const length = grip.x ? height : width;
        if (length < SHORTEST_SIDE) return null;
        return (
          <span
            key={`${grip.x} ${grip.y}`}
            className="pointer-events-auto absolute grid -translate-x-1/2 -translate-y-1/2 touch-none place-items-center"
            data-stage-side={`${grip.x} ${grip.y}`}
            style={{
              left: at(grip.x),
              top: at(grip.y),
              [grip.x ? 'height' : 'width']: Math.min(32, length - 28),
              [grip.x ? 'width' : 'height']: 12,
              cursor: cursorOf(grip, angle),
            }}
            onPointerDown={(press) => onGrip('size', grip, press)}
          >
            <i
              className={`rounded-full bg-film shadow-[0_0_0_1.5px_var(--accent),0_1px_3px_rgb(0_0_0/0.4)] ${grip.x ? 'h-3.5 w-1' : 'h-1 w-3.5'}`}
            />
          </span>
        );
      })}
      {corners.map((grip) => (
        <span
          key={`${grip.x} ${grip.y}`}
          className="pointer-events-auto absolute grid size-5 -translate-x-1/2 -translate-y-1/2 touch-none place-items-center"
          data-stage-corner={`${grip.x} ${grip.y}`}
          style={{ left: at(grip.x), top: at(grip.y), cursor: cursorOf(grip, angle) }}
          onPointerDown={(press) => onGrip('size', grip, press)}
        >
          <i className="size-2 rounded-[2px] bg-film shadow-[0_0_0_1.5px_var(--accent),0_1px_3px_rgb(0_0_0/0.4)]" />
        </span>
      ))}
    </>
  );
}
