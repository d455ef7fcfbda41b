/*
 * Draws the frame of a crop over the chosen thing, and the buttons that set or end it. The insets
 * are pixels of `layout` while the box is in screen pixels, so the frame is placed by percentages
 * and fits at any zoom. The crop itself is kept by the parent: presses and presets go out through
 * callbacks, and the frame follows the insets it is given.
 */
import { insetsForRatio, NO_CROP, type Insets } from '@vantora/core/contract/crop.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { useEffect, type PointerEvent } from 'react';
import type { Grip } from './stageGestures.ts';

interface CropBoxProps {
  /** Screen pixels, from the film's corner. */
  box: { left: number; top: number; width: number; height: number };
  /**
   * Degrees, clockwise. The outer box turns about its centre and takes the kept part and its
   * handles along.
   */
  angle: number;
  insets: Insets;
  /** The box that the insets are pixels of. */
  layout: Size;
  onGrip: (side: Grip, press: PointerEvent<Element>) => void;
}

/**
 * -1 and 1 are the two ends of an axis, 0 is its middle. One of the two is 0 on each side, so `x`
 * alone decides the cursor and the shape of the handle.
 */
const sides: Grip[] = [
  { x: -1, y: 0 },
  { x: 1, y: 0 },
  { x: 0, y: -1 },
  { x: 0, y: 1 },
];
/**
 * An inset of 50 in a width of 200 gives 25%. The handles use it too: -1, 0 and 1, each raised by
 * one and taken out of 2, give 0%, 50% and 100%.
 */
const share = (part: number, whole: number) => `${(part / whole) * 100}%`;

/** Where in its box the part lies that a crop leaves. */
export const keptPart = ({ top, right, bottom, left }: Insets, { width, height }: Size) => ({
  top: share(top, height),
  right: share(right, width),
  bottom: share(bottom, height),
  left: share(left, width),
});

/** The whole of the chosen thing, and the part of it that stays, with a handle on each side. */
export function CropBox({ box, angle, insets, layout, onGrip }: CropBoxProps) {
  // The frames let the pointer through to what lies below; only the handles take it.
  return (
    <div
      className="pointer-events-none absolute shadow-[0_0_0_1px_rgb(0_0_0/0.4)] outline outline-accent outline-dashed"
      style={{ ...box, rotate: `${angle}deg` }}
    >
      <div
        className="absolute shadow-[0_0_0_1.5px_var(--accent),0_0_0_2.5px_rgb(0_0_0/0.24)]"
        style={keptPart(insets, layout)}
      >
        {sides.map((side) => (
          <span
            key={`${side.x} ${side.y}`}
            data-stage-crop={`${side.x} ${side.y}`}
            className={`pointer-events-auto absolute grid size-7 -translate-1/2 touch-none place-items-center ${side.x ? 'cursor-ew-resize' : 'cursor-ns-resize'}`}
            style={{ left: share(side.x + 1, 2), top: share(side.y + 1, 2) }}
            onPointerDown={(press) => onGrip(side, press)}
          >
            <i
              className={`rounded-full bg-film shadow-[0_0_0_1.5px_var(--accent),0_1px_3px_rgb(0_0_0/0.4)] ${side.x ? 'h-5 w-1' : 'h-1 w-5'}`}
            />
          </span>
        ))}
      </div>
    </div>
  );
}

/**
 * Width divided by height, so "4:5" is 0.8 and stands upright.
 */
const ratios = { '1:1': 1, '4:5': 4 / 5, '16:9': 16 / 9, '9:16': 9 / 16 };

/**
 * A ratio is worked out from the whole `layout` and not from the present insets, so presets
 * pressed one after another do not add up.
 */
export function CropPresets({
  layout,
  onApply,
  onDone,
}: {
  layout: Size;
  onApply: (insets: Insets) => void;
  onDone: () => void;
}) {
  // Escape ends the cropping alone; what was cropped stays chosen.
  useEffect(() => {
    const leave = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      onDone();
    };
    document.addEventListener('keydown', leave);
    return () => document.removeEventListener('keydown', leave);
  }, [onDone]);
  return (
    <>
      <Tooltip label="Drag the edges freely">
        <Button size="tool">Free</Button>
      </Tooltip>
      {Object.entries(ratios).map(([name, ratio]) => (
        <Button key={name} size="tool" onClick={() => onApply(insetsForRatio(layout, ratio))}>
          {name}
        </Button>
      ))}
      <span className="mx-[5px] h-4 w-px flex-none bg-line" />
      <Button size="tool" onClick={() => onApply(NO_CROP)}>
        Reset
      </Button>
      <Button size="tool" onClick={onDone}>
        Done
      </Button>
    </>
  );
}
