import type { EpisodeSeconds, FileSeconds, RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { PlacedClip } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { clipsOverKeep } from '../plan/clipsOverKeep.ts';
import { type Framing, hair, type PlannedShot } from './shots.ts';

/** A clip of one camera, as the episode plays it. */
export interface ShotPiece extends Framing {
  rel: string;
  start: EpisodeSeconds;
  duration: EpisodeSeconds;
  mediaStart: FileSeconds;
}

export interface ShotOrderOfPieces {
  shots: readonly Omit<PlannedShot, 'why'>[];
  wide: string | null;
  clips: readonly PlacedClip[];
  keep: readonly RecordingSpan[];
  includeWide?: boolean;
}

/** Less than a frame is not worth a clip. */
const shortest: Seconds = 0.02;

/**
 * The clips that show the shots. The camera of everybody plays below all of them anyway: its shots get none unless asked
 * for. Where a camera has stood still, there is a gap.
 */
export function shotsToPieces({ clips, includeWide = false, keep, shots, wide }: ShotOrderOfPieces): ShotPiece[] {
  const played = clipsOverKeep(clips, keep);
  return shots
    .filter(({ camera }) => includeWide || camera !== wide)
    .flatMap(({ camera, end, seat, start, zoom }) =>
      played.flatMap((clip) => {
        if (clip.camera !== camera) return [];
        const from = Math.max(start, clip.start);
        const duration = Math.min(end, clip.start + clip.duration) - from;
        if (duration < shortest - hair) return [];
        const mediaStart = clip.mediaStart + from - clip.start;
        return [{ camera, seat, zoom, rel: clip.rel, start: from, duration, mediaStart }];
      }),
    );
}
