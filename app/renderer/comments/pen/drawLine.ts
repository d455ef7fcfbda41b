import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { PointerEvent as ReactPointerEvent } from 'react';
import { startPen } from './smoothPen.ts';
import { strokeShape, type StrokeShape } from './strokeShape.ts';

/** In the window's pixels. */
export interface DrawnLine {
  points: Points;
  widths: number[];
}

interface Drawing {
  draw: (line: DrawnLine) => void;
  /** Null: taken back, or hardly moved. */
  onEnd: (line: DrawnLine | null, shape: StrokeShape) => void;
}

/** A press with the pen, until it is lifted. */
export function drawLine(press: ReactPointerEvent<Element>, { draw, onEnd }: Drawing): void {
  const begun = press.timeStamp;
  const pen = startPen({ x: press.clientX, y: press.clientY, time: begun });
  const line: DrawnLine = { points: [[press.clientX, press.clientY]], widths: [1] };
  let latest: Points[number] = line.points[0]!;
  let time = begun;
  followPointer(press, {
    onMove(_, event) {
      // The system tells of several steps of the hand at once.
      const steps = event.getCoalescedEvents?.() ?? [];
      for (const { clientX: x, clientY: y, pointerType, pressure, timeStamp } of steps.length > 0 ? steps : [event]) {
        const next = pen.follow({ x, y, time: timeStamp, pressure: pointerType === 'pen' ? pressure : 0 });
        if (!next) continue;
        line.points.push([next.x, next.y]);
        line.widths.push(next.width);
        latest = [x, y];
        time = timeStamp;
      }
      draw({ points: [...line.points], widths: [...line.widths] });
    },
    onEnd(kept) {
      // The ink has trailed the hand, and ends where that was lifted.
      if (line.points.length > 1) {
        line.points.push(latest);
        line.widths.push(line.widths.at(-1)!);
      }
      onEnd(kept ? line : null, strokeShape(line.points, time - begun));
    },
  });
}
