import { useEffect, type RefObject } from 'react';
import { track } from '../../frame/reports.ts';
import { deviceInfo, deviceSummary } from '../../studio/reports/deviceInfo.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useScale } from '../../studio/tracks/timelineScale.ts';
import { trackLayout } from './timelineGeometry.ts';

/** Milliseconds without a scroll after which one is over, and the least between two reports. */
const [REST, BETWEEN] = [400, 30_000];

/** Counts, now and then, how smoothly the timeline scrolls, with what there is to scroll. */
export function useScrollReport(viewport: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = viewport.current!;
    let [request, resting, frameAt, toldAt] = [0, 0, 0, -Infinity];
    let latencies: number[] = [];
    let intervals: number[] = [];

    const rest = () => {
      const now = performance.now();
      // A frame that is still to come has been held up by something else than scrolling.
      if (request) cancelAnimationFrame(request);
      else if (latencies.length > 0 && now - toldAt >= BETWEEN) {
        toldAt = now;
        track(['timeline_scrolled', ...factsOf(element, latencies, intervals)].join(':'));
      }
      [request, frameAt, latencies, intervals] = [0, 0, [], []];
    };
    const scroll = () => {
      clearTimeout(resting);
      resting = window.setTimeout(rest, REST);
      if (request) return;
      const since = performance.now();
      request = requestAnimationFrame((at) => {
        request = 0;
        latencies.push(performance.now() - since);
        if (frameAt) intervals.push(at - frameAt);
        frameAt = at;
      });
    };
    element.addEventListener('scroll', scroll, { passive: true });
    return () => {
      element.removeEventListener('scroll', scroll);
      cancelAnimationFrame(request);
      clearTimeout(resting);
    };
  }, [viewport]);
}

function factsOf(element: HTMLElement, latencies: number[], intervals: number[]) {
  return [
    useStudio.getState().elements.length,
    element.querySelectorAll('[data-clip="true"]').length,
    trackLayout().rows.length,
    element.querySelectorAll('*').length,
    element.clientWidth,
    element.clientHeight,
    typeof useScale.getState().zoom === 'number' ? 'manual' : 'fit',
    latencies.length,
    hundredth(slowest(latencies)),
    hundredth(Math.max(...latencies)),
    intervals.length > 0 ? hundredth(slowest(intervals)) : '',
    deviceInfo().studio_version,
    deviceSummary().replaceAll(':', ' '),
  ];
}

const hundredth = (milliseconds: number) => Math.round(milliseconds * 100) / 100;
/** Of twenty the slowest but one. */
const slowest = (times: readonly number[]) =>
  times.toSorted((one, other) => one - other)[Math.ceil(times.length * 0.95) - 1]!;
