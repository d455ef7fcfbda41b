/** What shots are made of, and the small rules that every step of their planning shares. */
import type {
  EpisodeSeconds,
  EpisodeSpan,
  RecordingSeconds,
  RecordingSpan,
} from '@vantora/studio-contracts/podcast/clocks.ts';
import type { CameraLabels, Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

/** Somebody speaks. */
export interface SpeakerTurn extends RecordingSpan {
  seat: Seat;
}

/** What a shot shows. */
export interface Framing {
  camera: string;
  /** Null on the camera that shows everybody. */
  seat: Seat | null;
  /** 1: the camera's full picture. */
  zoom: number;
}

export interface PlannedShot extends EpisodeSpan, Framing {
  why: string;
}

/** The lengths of shots in a style of cutting. */
export interface ShotStyle {
  /** Cut to whoever speaks; else one shot for the whole episode. */
  speakerCuts: boolean;
  /** Others are shown only when they speak for longer. */
  favorLead?: boolean;
  /** A longer shot is left for a moment, ... */
  maxShot: Seconds;
  /** ... for this long. */
  awayShot: Seconds;
  minShot: Seconds;
}

export type ShotCameras = Pick<CameraLabels, 'wide' | 'labels'>;

/** Times of one moment that went through different sums. */
export const hair: Seconds = 1e-6;

export const lengthOf = ({ end, start }: { start: Seconds; end: Seconds }): Seconds => end - start;

export const isSameFraming = (one: Framing, other: Framing): boolean =>
  one.camera === other.camera && one.seat === other.seat && one.zoom === other.zoom;

/** Neighbours that show the same become one shot, which keeps the reason of the first. */
export function mergeShots<Shot extends EpisodeSpan & Framing>(shots: readonly Shot[]): Shot[] {
  const merged: Shot[] = [];
  for (const shot of shots) {
    const last = merged.at(-1);
    if (last && isSameFraming(last, shot)) merged[merged.length - 1] = { ...last, end: shot.end };
    else if (lengthOf(shot) > hair) merged.push(shot);
  }
  return merged;
}

/** How much is kept before a moment of the recording: for one that is cut out, the place of that cut. */
export function keptBefore(keep: readonly RecordingSpan[], at: RecordingSeconds): EpisodeSeconds {
  return keep.reduce((sum, { end, start }) => sum + Math.max(0, Math.min(at, end) - start), 0);
}
