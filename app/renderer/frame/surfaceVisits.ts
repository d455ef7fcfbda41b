import { track } from './reports.ts';

/** Counts one visit to a list or a timeline: what it came to show, how soon, how often it was scrolled and how long it was there. */
export function openVisit(surface: string, startedAt = performance.now()) {
  const passed = () => Math.round(performance.now() - startedAt);
  let shown: { outcome: string; after: number } | undefined;
  let scrolls = 0;
  return {
    ready(outcome?: string) {
      if (outcome !== shown?.outcome) shown = outcome === undefined ? undefined : { outcome, after: passed() };
    },
    scroll: () => void (scrolls += 1),
    close: () =>
      track(['surface_visited', surface, shown?.outcome ?? 'none', shown?.after ?? '', scrolls, passed()].join(':')),
  };
}
