/*
 * Moves clips from the recording's clock to one on which the kept spans play back to back. Spans
 * must be in order and apart, since `before` adds up their lengths.
 */
import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

interface Piece {
  start: Seconds;
  duration: Seconds;
  mediaStart: Seconds;
  fadeIn?: Seconds;
  fadeOut?: Seconds;
}

/** What the episode plays of clips that lie in the recording. `fade`: for the edges that are cut, not for a clip's own. */
export function clipsOverKeep<Clip extends Piece>(
  clips: readonly Clip[],
  keep: readonly RecordingSpan[],
  { fade = 0 }: { fade?: Seconds } = {},
): Clip[] {
  const pieces: Clip[] = [];
  for (const clip of clips) {
    const clipEnd = clip.start + clip.duration;
    let before = 0;
    for (const span of keep) {
      const [start, end] = [Math.max(clip.start, span.start), Math.min(clipEnd, span.end)];
      const duration = end - start;
      if (duration > 0) {
        const edge = Math.min(fade, duration / 2);
        // A clip from 10 to 20 over keeps 0–12 and 15–30 gives 2 s at 10, and 5 s at 12 that begin
        // 5 s further into its media.
        pieces.push({
          ...clip,
          start: before + start - span.start,
          duration,
          mediaStart: clip.mediaStart + start - clip.start,
          ...(edge > 0 && start > clip.start && { fadeIn: edge }),
          ...(edge > 0 && end < clipEnd && { fadeOut: edge }),
        });
      }
      before += span.end - span.start;
    }
  }
  return pieces;
}
