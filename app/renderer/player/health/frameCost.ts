/*
 * Collects the browser's long animation frames and sums up, for a recent stretch, how much time
 * went to the film's scripts, to other scripts and to rendering. The observer feeds a rolling
 * list, which `split` first brings up to date and then reads. Nothing is collected after `stop`.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';

interface LongFrame extends PerformanceEntry {
  styleAndLayoutStart: number;
  scripts: { duration: number; windowAttribution: string }[];
}

const TYPE = 'long-animation-frame';
const KEPT_MS = 10_000;

/** Where the page's long frames spend their time. */
export function createFrameCostSampler() {
  let frames: LongFrame[] = [];
  const keep = (entries: PerformanceEntryList) => {
    // Old entries go only when `keep` runs. A stretch beyond these ten seconds finds no more than
    // they hold.
    frames = [...frames, ...(entries as LongFrame[])].filter(
      ({ startTime }) => startTime > performance.now() - KEPT_MS,
    );
  };
  const observer = new PerformanceObserver((list) => keep(list.getEntries()));
  // Where the browser lacks this entry type the list stays empty and all shares are 0.
  if (PerformanceObserver.supportedEntryTypes.includes(TYPE)) observer.observe({ type: TYPE });

  return {
    stop: () => observer.disconnect(),
    /** Whole percentages of the last so many seconds. */
    split(seconds: Seconds) {
      // Fetches entries that are queued but not yet delivered to the callback.
      keep(observer.takeRecords());
      const spent = { film: 0, app: 0, render: 0 };
      for (const { startTime, duration, styleAndLayoutStart, scripts } of frames) {
        // A frame counts by its start: one that began before the stretch is left out whole.
        if (startTime < performance.now() - seconds * 1000) continue;
        // The film runs in a frame below this page, so its scripts are attributed to a descendant.
        for (const script of scripts)
          spent[script.windowAttribution === 'descendant' ? 'film' : 'app'] += script.duration;
        // Zero means that the frame did no rendering. Start 1000, duration 120 and layout from
        // 1090 give 30 ms.
        if (styleAndLayoutStart > 0) spent.render += startTime + duration - styleAndLayoutStart;
      }
      // 250 ms of 5 seconds is 250 / 50, thus 5 percent.
      const percent = (milliseconds: number) => Math.min(100, Math.round(milliseconds / (seconds * 10)));
      return { filmScriptPct: percent(spent.film), appScriptPct: percent(spent.app), renderPct: percent(spent.render) };
    },
  };
}

export type FrameCost = ReturnType<ReturnType<typeof createFrameCostSampler>['split']>;
