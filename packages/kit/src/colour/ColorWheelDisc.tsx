/*
 * Turns pointer positions and arrow keys into changes of the shared wheel state, and draws the
 * thumb back from that state. Brightness is only shown here, as a black layer that grows denser as
 * `value` falls.
 */
import type { PointerEvent } from 'react';
import { pickOnDisc, type ColorWheelState } from './useColorWheel.ts';

/** px across. */
const size = 168;
/**
 * Degrees of hue per key press.
 */
const turns: Record<string, number> = { ArrowRight: 6, ArrowUp: 6, ArrowLeft: -6, ArrowDown: -6 };

/** Hue around, saturation outwards. */
export function ColorWheelDisc({ wheel }: { wheel: ColorWheelState }) {
  const { hue, saturation, value } = wheel.hsv;
  // Hue 0 is at the top and grows clockwise, hence sine for left and cosine for top: hue 90 at
  // full saturation puts the thumb at left 168, top 84.
  const angle = (hue * Math.PI) / 180;

  function pick(event: PointerEvent<HTMLElement>) {
    const box = event.currentTarget.getBoundingClientRect();
    const radius = box.width / 2;
    wheel.set(pickOnDisc(event.clientX - box.left - radius, event.clientY - box.top - radius, radius));
  }

  return (
    <div
      role="slider"
      tabIndex={0}
      aria-label="Color wheel"
      aria-valuemin={0}
      aria-valuemax={360}
      aria-valuenow={Math.round(hue)}
      aria-valuetext={wheel.hex}
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        // Keeps the moves coming after the pointer leaves the disc.
        event.currentTarget.setPointerCapture(event.pointerId);
        pick(event);
      }}
      onPointerMove={(event) => {
        if (event.buttons & 1 && event.currentTarget.hasPointerCapture(event.pointerId)) pick(event);
      }}
      onKeyDown={(event) => {
        const turn = turns[event.key];
        if (!turn) return;
        event.preventDefault();
        // Adding 360 keeps the remainder from going negative: 2 - 6 becomes 356.
        wheel.set({ hue: (hue + turn + 360) % 360 });
      }}
      className="relative touch-none rounded-full bg-[radial-gradient(closest-side,white,transparent),conic-gradient(red,yellow,lime,cyan,blue,magenta,red)]"
      style={{ width: size, height: size }}
    >
      <span className="absolute inset-0 rounded-full bg-black" style={{ opacity: 1 - value }} />
      <span
        className="absolute size-[18px] -translate-1/2 rounded-full shadow-thumb ring-2 ring-white"
        style={{
          left: (size / 2) * (1 + Math.sin(angle) * saturation),
          top: (size / 2) * (1 - Math.cos(angle) * saturation),
          background: wheel.hex,
        }}
      />
    </div>
  );
}
