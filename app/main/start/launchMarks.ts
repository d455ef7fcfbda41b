/** What a launch passes through, in this order. */
type LaunchPhase = 'loaded' | 'ready' | 'window' | 'page';

/** Notes when each phase was reached, in milliseconds since the process began, and tells the whole once it is over. */
export function createLaunchMarks(log: (line: string) => void) {
  const marks = new Map<LaunchPhase, number>();
  return (phase: LaunchPhase) => {
    if (marks.has(phase)) return;
    marks.set(phase, Math.round(performance.now()));
    if (phase === 'page') log(`[start] ${[...marks].map(([name, at]) => `${name} after ${at} ms`).join(', ')}`);
  };
}
