/** What a playing medium does about its distance from the film. */
export interface DriftAnswer {
  rate: number;
  seek: boolean;
}

interface DriftState {
  /** The way the rate leans at present. */
  direction: -1 | 0 | 1;
  /** A seek has been made whose result is not yet known to hold. */
  seeked: boolean;
}

/** Seconds. A nudge begins above the first and goes on until the drift is below the second. */
const NUDGE_FROM = 0.02;
const NUDGE_UNTIL = 0.006;
const SEEK_FROM = { audible: 0.15, silent: 0.35 };
const SEEK_AGAIN_FROM = 0.6;
/** Drift above, share of the speed. */
const NUDGES = [
  [0.1, 0.5],
  [0.04, 0.25],
] as const;
const SMALLEST_NUDGE = 0.1;
/** More than this is heard as a wobble. */
const LARGEST_AUDIBLE_NUDGE = 0.02;

/** The nearest speed that a medium takes: the browser throws at any below a sixteenth or above sixteen. */
export const playableRate = (rate: number): number => Math.min(16, Math.max(1 / 16, rate));

/** Keeps one medium in step: small errors by its speed, unseen and unheard; large ones by a seek. */
export function createDriftCorrection() {
  const state: DriftState = { direction: 0, seeked: false };
  return {
    /** `drift` is how many seconds of its own the medium lies behind. */
    correct(drift: number, baseRate: number, audible: boolean): DriftAnswer {
      const size = Math.abs(drift);
      const sign = drift < 0 ? -1 : 1;
      if (size <= NUDGE_FROM) state.seeked = false;
      if (size > (audible ? SEEK_FROM.audible : SEEK_FROM.silent) && (!state.seeked || size > SEEK_AGAIN_FROM)) {
        state.direction = 0;
        state.seeked = true;
        return { rate: playableRate(baseRate), seek: true };
      }
      if (size > NUDGE_FROM) state.direction = sign;
      else if (state.direction !== sign || size <= NUDGE_UNTIL) state.direction = 0;
      if (state.direction === 0) return { rate: playableRate(baseRate), seek: false };
      const amount = NUDGES.find(([above]) => size > above)?.[1] ?? SMALLEST_NUDGE;
      return {
        rate: playableRate(baseRate * (1 + sign * (audible ? Math.min(amount, LARGEST_AUDIBLE_NUDGE) : amount))),
        seek: false,
      };
    },
  };
}
