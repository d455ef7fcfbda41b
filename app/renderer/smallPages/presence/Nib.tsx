import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import { useRef } from 'react';
import { overlay } from './overlay.ts';

/** Less is a press whose hand has trembled. */
const DRAGS_FROM = 4;

/** Zibbo himself: a press goes back to the app, and he stays where he is dragged. */
export function Nib({ onMenu }: { onMenu: () => void }) {
  const held = useRef<{ x: number; y: number; isDragged: boolean }>(undefined);
  return (
    <button
      type="button"
      data-part
      aria-label="Return to Vantora"
      className="grid size-[52px] flex-none place-items-center rounded-full border border-line bg-raised hover:bg-field"
      onContextMenu={(event) => {
        event.preventDefault();
        onMenu();
      }}
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        event.currentTarget.setPointerCapture(event.pointerId);
        held.current = { x: event.screenX, y: event.screenY, isDragged: false };
      }}
      onPointerMove={({ buttons, screenX, screenY }) => {
        const hold = held.current;
        // A press that the system has taken away ends without a click.
        if (!hold || buttons === 0) return;
        const [dx, dy] = [screenX - hold.x, screenY - hold.y];
        if (!hold.isDragged && Math.hypot(dx, dy) < DRAGS_FROM) return;
        if (!hold.isDragged) overlay.setDragging((hold.isDragged = true));
        overlay.moveBy(dx, dy);
        [hold.x, hold.y] = [screenX, screenY];
      }}
      onLostPointerCapture={() => {
        if (held.current?.isDragged) overlay.setDragging(false);
      }}
      onClick={() => {
        if (!held.current?.isDragged) overlay.click();
        held.current = undefined;
      }}
    >
      <Zibbo size={36} />
    </button>
  );
}
