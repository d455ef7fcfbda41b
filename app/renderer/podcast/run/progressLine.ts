/*
 * Puts the names of steps and runs into words for the progress views. A step without words of its
 * own never shows its raw name.
 */
import type { PodcastProgress, PodcastRunKind } from '@vantora/studio-contracts/podcast/podcastStatus.ts';

/** Steps of all runs, by the names under which they are told. */
const steps: Record<string, string> = {
  models: 'Getting what it needs',
  analyze: 'Listening for the recorder',
  proxies: 'Copying',
  labels: 'Looking who is on each camera',
  write: 'Putting it together',
  words: 'Listening to what is said',
  cut: 'Choosing what stays, and who is seen',
  closeups: 'Framing the close-ups',
};

/**
 * Used before the first progress arrives, and as the last resort for an unknown step without a
 * label.
 */
const runs: Record<PodcastRunKind, string> = {
  cameras: 'Reading the folder',
  transcribe: 'Listening to what is said',
  episode: 'Choosing what stays, and who is seen',
  'podcast-grade': 'Looking at the colours',
};

export const stepWords = (step: string): string => steps[step] ?? 'Working';

export function progressLine(run: PodcastRunKind, progress: PodcastProgress | null): string {
  if (!progress) return `${runs[run]}…`;
  const { done, label, step, total } = progress;
  // `done` counts finished items, so 2 of 5 done reads "3 of 5"; the cap keeps 5 of 5 from reading
  // "6 of 5". A total of 1 or less is not counted.
  const counted = total > 1 ? `, ${Math.min(done + 1, total)} of ${total}` : '';
  return `${steps[step] ?? label ?? runs[run]}${counted}`;
}
