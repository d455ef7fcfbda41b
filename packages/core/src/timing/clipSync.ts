/** Whether a picture and the sound that was recorded with it still go together. */

export interface SyncedClip {
  tag: string;
  start: number;
  duration: number;
  /** Second of its file at which it begins. */
  playbackStart?: number;
  playbackRate?: number;
  syncOrigin?: string;
}

export interface SyncProposal {
  /** Seconds by which the clip is late; 0 within what no ear can tell. */
  offset: number;
  /** The start that puts it in sync; null where that lies before the film. */
  moveStart: number | null;
  /** The second of its file that does; null where that lies before the file. */
  slipMediaStart: number | null;
}

/** Seconds: the rounding of two written times. */
const TOLERANCE = 0.002;

/** The clip of the other kind and the same origin that shares the most time with it; of several equals the nearest. */
export function findLinkedPartner<Clip extends SyncedClip>(clip: Clip, clips: readonly Clip[]): Clip | null {
  const wanted = clip.tag === 'video' ? 'audio' : clip.tag === 'audio' ? 'video' : null;
  if (!wanted || !clip.syncOrigin) return null;
  const shared = ({ start, duration }: Clip) =>
    Math.max(0, Math.min(start + duration, clip.start + clip.duration) - Math.max(start, clip.start));
  const distance = ({ start }: Clip) => Math.abs(start - clip.start);
  const [best = null] = clips
    .filter(({ tag, syncOrigin }) => tag === wanted && syncOrigin === clip.syncOrigin)
    .toSorted((one, other) => shared(other) - shared(one) || distance(one) - distance(other));
  return best;
}

/** Null for two that play at different speeds: they meet at one moment at most. */
export function proposeSync(clip: SyncedClip, partner: SyncedClip): SyncProposal | null {
  const rate = clip.playbackRate ?? 1;
  if (Math.abs(rate - (partner.playbackRate ?? 1)) > 1e-6) return null;
  const fileBegins = ({ start, playbackStart = 0 }: SyncedClip) => start - playbackStart / rate;
  const late = fileBegins(clip) - fileBegins(partner);
  const offset = Math.abs(late) < TOLERANCE ? 0 : late;
  const fromZero = (seconds: number) => (seconds < -TOLERANCE ? null : Math.max(0, Math.round(seconds * 1e6) / 1e6));
  return {
    offset,
    moveStart: fromZero(clip.start - offset),
    slipMediaStart: fromZero((clip.playbackStart ?? 0) + offset * rate),
  };
}
