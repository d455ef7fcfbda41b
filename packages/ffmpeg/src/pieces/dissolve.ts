import type { Seconds } from '@vantora/studio-contracts/units.ts';

interface Dissolve {
  /** How long both are seen. */
  seconds: Seconds;
  /** When the second picture begins to show, counted from the beginning of the first. */
  offset: Seconds;
}

/** One video fades into the next: a chain from two labels of a filter graph to a third. Older FFmpegs have no filter for it. */
export const dissolve = ([from, to]: [string, string], into: string, { offset, seconds }: Dissolve): string =>
  [
    // The lower one lasts from start to end, so that no frame is lost.
    `[${to}]tpad=start_mode=clone:start_duration=${offset.toFixed(4)}[${into}-below]`,
    `[${from}]format=yuva420p,fade=t=out:st=${offset.toFixed(4)}:d=${seconds.toFixed(4)}:alpha=1[${into}-above]`,
    `[${into}-below][${into}-above]overlay=eof_action=pass:format=yuv420,format=yuv420p[${into}]`,
  ].join(';');
