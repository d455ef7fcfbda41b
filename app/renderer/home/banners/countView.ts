import { watchSeen } from '../../frame/watchSeen.ts';
import { track } from '../../frame/reports.ts';

/** Each banner counts once for as long as the page lives. */
const counted = new Set<string>();

/** Counts a banner once at least half of it has been seen. `place`: what holds its frame alone. Answers the stop. */
export function countView(place: HTMLElement, flag: string, { at, of }: { at: number; of: number }): () => void {
  return watchSeen(place, 'iframe', () => {
    if (counted.has(flag)) return;
    counted.add(flag);
    track(`launch_banner_viewed:${flag}:${at}:${of}`);
  });
}
