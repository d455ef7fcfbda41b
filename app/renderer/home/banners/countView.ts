import { track } from '../../frame/reports.ts';

/** Each banner counts once for as long as the page lives. */
const counted = new Set<string>();

/** Counts a banner once at least half of it has been seen. Answers the stop. */
export function countView(frame: HTMLElement, flag: string, { at, of }: { at: number; of: number }): () => void {
  let isInView = false;
  const look = () => {
    if (!isInView || document.visibilityState !== 'visible' || counted.has(flag)) return;
    counted.add(flag);
    track(`launch_banner_viewed:${flag}:${at}:${of}`);
  };
  const observer = new IntersectionObserver(
    (entries) => {
      isInView = entries.at(-1)!.intersectionRatio >= 0.5;
      look();
    },
    { threshold: 0.5 },
  );
  observer.observe(frame);
  document.addEventListener('visibilitychange', look);
  return () => {
    observer.disconnect();
    document.removeEventListener('visibilitychange', look);
  };
}
