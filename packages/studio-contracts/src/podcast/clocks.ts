import type { Seconds } from '../units.ts';

/**
 * Talk is told on three clocks, and every list of a podcast is on one of them. A time goes from one to the next by the
 * functions below and by the places of the recording's files, never by a sum of its own.
 */

/** In one recorded file, from its first frame or sample. */
export type FileSeconds = Seconds;
/** In the whole recording, as all cameras and microphones are lined up. */
export type RecordingSeconds = Seconds;
/** In the episode, after everything is cut out that the plan does not keep. */
export type EpisodeSeconds = Seconds;

export interface RecordingSpan {
  start: RecordingSeconds;
  end: RecordingSeconds;
}

export interface EpisodeSpan {
  start: EpisodeSeconds;
  end: EpisodeSeconds;
}

/** Nothing where the moment is cut out. `keep` lies in order and apart. */
export function toEpisode(keep: readonly RecordingSpan[], at: RecordingSeconds): EpisodeSeconds | undefined {
  let before = 0;
  for (const { start, end } of keep) {
    if (at < start) return undefined;
    if (at <= end) return before + at - start;
    before += end - start;
  }
  return undefined;
}

/** Where two kept parts meet, the later one begins. */
export function toRecording(keep: readonly RecordingSpan[], at: EpisodeSeconds): RecordingSeconds | undefined {
  let before = 0;
  for (const [index, { start, end }] of keep.entries()) {
    const after = before + end - start;
    if (at >= before && (at < after || (at === after && index === keep.length - 1))) return start + at - before;
    before = after;
  }
  return undefined;
}
