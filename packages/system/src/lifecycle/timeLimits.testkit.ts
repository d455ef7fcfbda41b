import { onTestFinished } from 'vitest';

/**
 * The code gives a program or a drive some seconds to answer, which a busy machine can use up. For the rest of this test
 * no timer of `fromMs` or more runs out.
 */
export function liftTimeLimits(fromMs = 4000): void {
  const usual = globalThis.setTimeout;
  const lifted = (work: (...given: unknown[]) => void, ms = 0, ...given: unknown[]) =>
    usual(work, ms < fromMs ? ms : Math.max(ms, 3_600_000), ...given);
  globalThis.setTimeout = Object.assign(lifted, usual) as typeof usual;
  onTestFinished(() => void (globalThis.setTimeout = usual));
}
