import { useState } from 'react';
import { hexToHsv, hsvToHex, isHex, type Hsv } from './hsv.ts';

const fallback = '#7B61FF';

/** The colour as the wheel holds it. A grey has no hue and black no saturation, so the hex colour alone would lose them. */
export function useColorWheel(color: string, onChange: (hex: string) => void) {
  const given = isHex(color) ? color.toUpperCase() : fallback;
  const [held, setHeld] = useState<{ hex: string; hsv: Hsv }>({ hex: given, hsv: hexToHsv(given) });
  const [typed, setTyped] = useState<string>();
  // Another colour from outside takes over; the echo of the own one does not.
  const now = isHex(color) && given !== held.hex ? { hex: given, hsv: hexToHsv(given) } : held;

  function hold(hex: string, hsv: Hsv) {
    setHeld({ hex, hsv });
    onChange(hex);
  }

  return {
    ...now,
    typed,
    set(change: Partial<Hsv>) {
      const hsv = { ...now.hsv, ...change };
      setTyped(undefined);
      hold(hsvToHex(hsv), hsv);
    },
    type(text: string) {
      const hex = text.startsWith('#') ? text : `#${text}`;
      setTyped(hex);
      if (isHex(hex)) hold(hex.toUpperCase(), hexToHsv(hex));
    },
    endTyping: () => setTyped(undefined),
  };
}

export type ColorWheelState = ReturnType<typeof useColorWheel>;

/** `x` and `y` run from the disc's centre, y downwards. The hue grows clockwise from straight up. */
export function pickOnDisc(x: number, y: number, radius: number): Pick<Hsv, 'hue' | 'saturation'> {
  return {
    hue: ((Math.atan2(x, -y) * 180) / Math.PI + 360) % 360,
    saturation: Math.min(1, Math.hypot(x, y) / radius),
  };
}
