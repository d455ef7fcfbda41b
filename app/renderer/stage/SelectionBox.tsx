import type { PointerEvent } from 'react';
import type { Grip } from './stageGestures.ts';

interface SelectionBoxProps {
  /** Screen pixels, from the film's corner. */
  left: number;
  top: number;
  width: number;
  height: number;
  angle: number;
  onGrip: (kind: 'size' | 'turn', grip: Grip, press: PointerEvent<Element>) => void;
}

const corners: Grip[] = [
  { x: -1, y: -1 },
  { x: 1, y: -1 },
  { x: -1, y: 1 },
  { x: 1, y: 1 },
];
const cursors = (grip: Grip) => (grip.x === grip.y ? 'nwse-resize' : 'nesw-resize');
const at = (side: number) => `${((side + 1) / 2) * 100}%`;

/** The chosen thing's box. Its corners size it; just outside of them the hand turns it. */
export function SelectionBox({ left, top, width, height, angle, onGrip }: SelectionBoxProps) {
  return (
    <div
      data-stage-selection
      className="pointer-events-none absolute shadow-[0_0_0_1.5px_var(--accent),0_0_0_2.5px_rgb(0_0_0/0.24),inset_0_0_0_1px_rgb(0_0_0/0.18)]"
      style={{ left, top, width, height, rotate: `${angle}deg` }}
    >
      {corners.map((grip) => (
        <span
          key={`${grip.x} ${grip.y}`}
          className="pointer-events-auto absolute size-9 -translate-x-1/2 -translate-y-1/2 cursor-grab touch-none"
          data-stage-turn
          style={{ left: `calc(${at(grip.x)} + ${grip.x * 8}px)`, top: `calc(${at(grip.y)} + ${grip.y * 8}px)` }}
          onPointerDown={(press) => onGrip('turn', grip, press)}
        />
      ))}
      {corners.map((grip) => (
        <span
          key={`${grip.x} ${grip.y}`}
          className="pointer-events-auto absolute grid size-5 -translate-x-1/2 -translate-y-1/2 touch-none place-items-center"
          data-stage-corner={`${grip.x} ${grip.y}`}
          style={{ left: at(grip.x), top: at(grip.y), cursor: cursors(grip) }}
          onPointerDown={(press) => onGrip('size', grip, press)}
        >
          <i className="size-2 rounded-[2px] bg-film shadow-[0_0_0_1.5px_var(--accent),0_1px_3px_rgb(0_0_0/0.4)]" />
        </span>
      ))}
    </div>
  );
}
