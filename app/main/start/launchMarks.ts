import { track } from '@vantora/system/reports/track.ts';
import { performance } from 'node:perf_hooks';

/** What a launch passes through, in this order. */
type LaunchPhase = 'loaded' | 'app_ready' | 'window' | 'page';

/**
 * Notes when each phase was reached, in milliseconds since the process began: in the log at once, so that a launch that
 * hangs shows where, and as one report when it is over.
 */
export function createLaunchMarks(log: (line: string) => void) {
  // Node's own start, before the first line of the app.
  const marks: Record<string, number> = { boot_ms: Math.round(performance.nodeTiming.bootstrapComplete) };
  const readsMs: number[] = [];

  return {
    mark(phase: LaunchPhase): void {
      if (`${phase}_ms` in marks) return;
      log(`[start] ${phase} after ${(marks[`${phase}_ms`] = Math.round(performance.now()))} ms`);
      if (phase !== 'page') return;
      track('desktop_launch', {
        ...marks,
        import_reads: readsMs.length,
        import_read_ms: readsMs.reduce((sum, ms) => sum + ms, 0),
        import_slowest_read_ms: Math.max(0, ...readsMs),
      });
    },
    /** For code that is read while the launch goes on. */
    timeRead<Module>(read: () => Promise<Module>): Promise<Module> {
      const began = performance.now();
      return read().finally(() => readsMs.push(Math.round(performance.now() - began)));
    },
  };
}
