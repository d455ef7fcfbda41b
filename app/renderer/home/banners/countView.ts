import type { LaunchBanner } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import { track } from '../../frame/reports.ts';
import { watchSeen } from '../../frame/watchSeen.ts';

/** Each banner counts once for as long as the page lives. */
const counted = new Set<string>();

interface Shown {
  /** Its place among the banners, and their number. */
  at: number;
  of: number;
  referenceReady: boolean;
}

/** Counts a banner once at least half of it has been seen. `place`: what holds its frame alone. Answers the stop. */
export function countView(place: HTMLElement, banner: LaunchBanner, { at, of, referenceReady }: Shown): () => void {
  const { featureFlag: flag, html } = banner;
  return watchSeen(place, 'iframe', () => {
    if (counted.has(flag)) return;
    counted.add(flag);
    track(`launch_banner_viewed:${flag}:${at}:${of}`);
    if (referenceReady && offers(html, 'reference-video')) track('reference_video_banner_viewed');
  });
}

/** A parsed page runs and loads nothing. */
const offers = (html: string, action: string) =>
  new DOMParser().parseFromString(html, 'text/html').querySelector(`[data-action="${action}"]`) !== null;
