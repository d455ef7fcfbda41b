/* oxlint-disable no-restricted-properties -- `timeLimit` is made of it */
import { onTestFinished } from 'vitest';

/**
 * The code gives a program or a drive some seconds to answer, which a busy machine can use up. For the rest of this test
 * no timer of `fromMs` or more runs out.
 */
export function liftTimeLimits(fromMs = 4000): void {
  const lift = (ms: number) => (ms < fromMs ? ms : Math.max(ms, 3_600_000));
  const [usual, usualSignal] = [globalThis.setTimeout, AbortSignal.timeout];
  const lifted = (work: (...given: unknown[]) => void, ms = 0, ...given: unknown[]) => usual(work, lift(ms), ...given);
  globalThis.setTimeout = Object.assign(lifted, usual) as typeof usual;
  AbortSignal.timeout = (ms) => usualSignal.call(AbortSignal, lift(ms));
  onTestFinished(() => {
    globalThis.setTimeout = usual;
    AbortSignal.timeout = usualSignal;
  });
}
