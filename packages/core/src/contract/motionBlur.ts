import { COMPOSITION_ATTRIBUTES as names } from './names.ts';
import { parseNumeric } from './startExpression.ts';

export interface MotionBlurSettings {
  enabled: boolean;
  /** How much of a frame's time the picture is open: 360 is all of it. */
  shutterDeg: number;
  /** When it opens, seen from the frame's own moment; null: so that this moment lies in the middle. */
  phaseDeg: number | null;
  /** Pictures that one is blurred from; null: as many as it takes. */
  samples: number | null;
  /** What callbacks of the film's animations move is blurred too. */
  events: boolean;
  tier: 'auto' | 'capture' | 'filter';
}

const USUAL_SHUTTER = 180;

/** `read` answers the text of one attribute of the film's root. */
export function readMotionBlurSettings(read: (name: string) => string | null): MotionBlurSettings {
  const within = (name: string, min: number, max: number) => {
    const number = parseNumeric(read(name));
    return number === null ? null : Math.min(max, Math.max(min, number));
  };
  const samples = within(names.motionBlurSamples, 2, 64);
  const tier = read(names.motionBlurTier);
  return {
    enabled: read(names.motionBlur) === 'on',
    shutterDeg: within(names.motionBlurShutter, 0, 720) ?? USUAL_SHUTTER,
    phaseDeg: within(names.motionBlurPhase, -360, 360),
    samples: samples === null ? null : Math.round(samples),
    events: read(names.motionBlurEvents) === 'on',
    tier: tier === 'capture' || tier === 'filter' ? tier : 'auto',
  };
}
