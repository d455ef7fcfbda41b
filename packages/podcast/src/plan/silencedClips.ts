import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

interface SoundClip {
  start: Seconds;
  duration: Seconds;
  mediaStart: Seconds;
  fadeIn?: Seconds;
  fadeOut?: Seconds;
}

/** What is shorter goes with what it lies beside. */
const shortestPart: Seconds = 0.02;

/**
 * Parts clips of sound where they are to be silent, and fades what is heard beside it. Nothing moves, and the silent parts
 * stay: their sound can come back.
 */
export function silencedClips<Clip extends SoundClip>(
  clips: readonly Clip[],
  ranges: readonly RecordingSpan[],
  { fade = 0 }: { fade?: Seconds } = {},
): (Clip & Pick<SoundClip, 'fadeIn' | 'fadeOut'> & { silent?: true })[] {
  return clips.flatMap((clip) => {
    const end = clip.start + clip.duration;
    const edges = ranges
      .filter((range) => range.start < end && range.end > clip.start)
      .flatMap((range) => [range.start, range.end])
      .filter((edge) => edge > clip.start + shortestPart && edge < end - shortestPart);
    const times = [clip.start, ...edges, end];
    return times.slice(0, -1).map((start, at) => {
      const duration = times[at + 1]! - start;
      const isSilent = ranges.some((range) => range.start < start + duration / 2 && range.end > start + duration / 2);
      const edge = Math.min(fade, duration / 2);
      return {
        ...clip,
        start,
        duration,
        mediaStart: clip.mediaStart + start - clip.start,
        ...(isSilent && { silent: true as const }),
        ...(!isSilent && at > 0 && { fadeIn: edge }),
        ...(!isSilent && at < edges.length && { fadeOut: edge }),
      };
    });
  });
}
