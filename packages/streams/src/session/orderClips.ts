import type { StreamClip } from '@vantora/studio-contracts/streams/streamStatus.ts';
import { chunkAt, rankOf, type SeenChunk } from '../moments/pickMoments.ts';
import { dullLabels } from '../moments/reasons.data.ts';

/** As a session keeps it. */
export interface MadeClip {
  clip: StreamClip;
  score: number;
  /** Cut while the person was live, before anybody had looked at the pictures. */
  isLive: boolean;
}

/** The best first. What was cut live and turns out to show nothing comes last. */
export function orderClips(made: readonly MadeClip[], seen: readonly SeenChunk[]): StreamClip[] {
  const ranked = made.map(({ clip, isLive, score }) => {
    const chunk = chunkAt(seen, clip.peak ?? 0);
    const value = chunk?.value ?? 0;
    return {
      clip,
      isDull: isLive && chunk !== undefined && dullLabels.has(chunk.label) && value < 0,
      rank: rankOf(score, value),
    };
  });
  return ranked
    .toSorted((one, other) => Number(one.isDull) - Number(other.isDull) || other.rank - one.rank)
    .map(({ clip }) => clip);
}
