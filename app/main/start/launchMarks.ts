import { track } from '@vantora/system/reports/track.ts';
import { performance } from 'node:perf_hooks';

/** What a launch passes through, in this order. */
type LaunchPhase = 'loaded' | 'app_ready' | 'window' | 'page';

/** Notes when each phase was reached, in milliseconds since the process began, and tells the whole once it is over. */
export function createLaunchMarks(log: (line: string) => void) {
  // Node's own start, before the first line of the app.
  const marks = new Map([['boot', Math.round(performance.nodeTiming.bootstrapComplete)]]);
  return (phase: LaunchPhase) => {
    if (marks.has(phase)) return;
    marks.set(phase, Math.round(performance.now()));
    if (phase !== 'page') return;
    track('desktop_launch', Object.fromEntries([...marks].map(([name, at]) => [`${name}_ms`, at])));
    log(`[start] ${[...marks].map(([name, at]) => `${name} after ${at} ms`).join(', ')}`);
  };
}
