import { monitorEventLoopDelay } from 'node:perf_hooks';

/** Seconds of processor time so far, of the process that draws and of those of the pages. */
export type CpuReader = () => Promise<{ gpu?: number; renderer?: number }>;

const resolutionMs = 20;

/** How hard the app works beside one run: whether its main thread was held up, and what its pages cost. */
export function measureLoad(readCpu: CpuReader) {
  const delays = monitorEventLoopDelay({ resolution: resolutionMs });
  const read = () => readCpu().catch((): Awaited<ReturnType<CpuReader>> => ({}));
  const before = read();
  delays.enable();
  const late = (nanoseconds: number) => Math.max(0, Math.round(nanoseconds / 1e6 - resolutionMs));

  return {
    dispose: () => void delays.disable(),
    async end(spanMs: number) {
      delays.disable();
      const [earlier, later] = await Promise.all([before, read()]);
      const share = (from?: number, to?: number) =>
        from === undefined || to === undefined || to < from || spanMs <= 0
          ? undefined
          : Math.round((100_000 * (to - from)) / spanMs);
      return {
        gpu_cpu_pct: share(earlier.gpu, later.gpu),
        renderer_cpu_pct: share(earlier.renderer, later.renderer),
        ...(delays.count > 0 && {
          main_loop_delay_p50_ms: late(delays.percentile(50)),
          main_loop_delay_p99_ms: late(delays.percentile(99)),
          main_loop_delay_max_ms: late(delays.max),
        }),
      };
    },
  };
}
