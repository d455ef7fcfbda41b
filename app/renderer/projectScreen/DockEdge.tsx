/*
 * Turns drags, arrow keys and double presses on the line above the timeline into a height for the
 * dock, which it reads from and writes to `timelineDock`.
 */
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { dockHeight, setDockHeight, useTimelineDock } from './timelineDock.ts';
import { useWindowHeight } from './windowSize.ts';

/** Between film and timeline: drawn, it gives one of them more room; a double press brings the usual height back. */
export function DockEdge() {
  const height = dockHeight(useTimelineDock(), useWindowHeight());
  return (
    <div
      role="separator"
      tabIndex={0}
      aria-label="Height of the timeline"
      aria-orientation="horizontal"
      aria-valuenow={height}
      className="relative z-8 -my-1 h-2 flex-none cursor-row-resize touch-none rounded-full"
      onDoubleClick={() => setDockHeight(null)}
      onKeyDown={(event) => {
        // Other keys give undefined and keep their usual effect.
        const step = { ArrowUp: 16, ArrowDown: -16 }[event.key];
        if (step === undefined) return;
        event.preventDefault();
        setDockHeight(height + step);
      }}
      onPointerDown={(press) => {
        if (press.button !== 0) return;
        followPointer(press, {
          // Upwards `y` is negative, so the timeline grows: 240 with -30 becomes 270.
          onMove: ({ y }) => setDockHeight(height - y),
          // A drag that is not kept puts back the height from the press.
          onEnd: (kept) => kept || setDockHeight(height),
        });
      }}
    />
  );
}
