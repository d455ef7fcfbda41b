/*
 * Splits clips around ranges and leaves what remains where it was, so gaps stay silent. Each range
 * works on the pieces that earlier ones left.
 */
import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

interface SoundClip {
  start: Seconds;
  duration: Seconds;
  mediaStart: Seconds;
  fadeIn?: Seconds;
  fadeOut?: Seconds;
}

const shortestPiece: Seconds = 0.02;

/** Silences stretches of sound; nothing moves. Clips and ranges are on the same clock. */
export function cutRangesOutOfClips<Clip extends SoundClip>(
  clips: readonly Clip[],
  ranges: readonly RecordingSpan[],
  { fade = 0 }: { fade?: Seconds } = {},
): Clip[] {
  const cutOut = (clip: Clip, range: RecordingSpan): Clip[] => {
    const until = clip.start + clip.duration;
    if (range.start >= until || range.end <= clip.start) return [clip];
    // A clip's own fades are taken off first, so each goes only to the piece that still has that
    // edge.
    const { fadeIn, fadeOut, ...bare } = clip;
    const [before, after] = [range.start - clip.start, until - range.end];
    const edge = (name: 'fadeIn' | 'fadeOut', length: Seconds) =>
      fade > 0 ? { [name]: Math.min(fade, length / 2) } : {};
    const pieces = [
      { ...bare, duration: before, ...(fadeIn && { fadeIn }), ...edge('fadeOut', before) },
      {
        ...bare,
        start: range.end,
        duration: after,
        mediaStart: clip.mediaStart + range.end - clip.start,
        ...edge('fadeIn', after),
        ...(fadeOut && { fadeOut }),
      },
    ];
    // A range that covers an edge makes that side's duration zero or negative; it is dropped here
    // along with slivers under 0.02 s.
    return pieces.filter(({ duration }) => duration >= shortestPiece) as unknown as Clip[];
  };
  return ranges.reduce<Clip[]>((left, range) => left.flatMap((clip) => cutOut(clip, range)), [...clips]);
}
