import type { PreviewCopies } from '@vantora/studio-contracts/preview/health.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import type { QualityLevel } from './previewQuality.ts';

/** Seconds of the film to which playing is confined. */
export interface PlayRange {
  start: Seconds;
  end: Seconds;
}

/** What a screen may draw. The playhead is not among it: it moves with every frame. */
export interface PlayerState {
  /** No film; its page is being read; it answers; its first picture is whole. */
  at: 'empty' | 'loading' | 'ready' | 'painted';
  playing: boolean;
  /** It plays, and stands still until its files have arrived. */
  waiting: boolean;
  /** The film is being built, or is another program's: it cannot be started. */
  locked: boolean;
  duration: Seconds;
  framesPerSecond: number;
  size: Size;
  /** Something in it filters the picture behind it. */
  hasGlass: boolean;
  muted: boolean;
  volume: number;
  rate: number;
  loop: boolean;
  /** 1 is full quality. What the app has chosen gives way to the person's choice. */
  quality: QualityLevel;
  qualityBy: 'person' | 'app' | null;
  copies: PreviewCopies;
  range: PlayRange | null;
  /** The browser wants a press from the person before it lets the film be heard. */
  silenced: boolean;
  /** Why the app has stopped the film itself. */
  ended: string | null;
  /** What is wrong in the film, in sentences, oldest first. */
  failures: string[];
}

export const atRest: PlayerState = {
  at: 'empty',
  playing: false,
  waiting: false,
  locked: false,
  duration: 0,
  framesPerSecond: 30,
  size: { width: 1920, height: 1080 },
  hasGlass: false,
  muted: false,
  volume: 1,
  rate: 1,
  loop: false,
  quality: 1,
  qualityBy: null,
  copies: { making: 0, ready: 0, failed: 0 },
  range: null,
  silenced: false,
  ended: null,
  failures: [],
};

/** A film without a length would never end. Until its first picture is there nobody knows. */
export const hasNoLength = ({ at, duration }: Pick<PlayerState, 'at' | 'duration'>): boolean =>
  at === 'painted' && duration === 0;

type Played = Pick<PlayerState, 'duration' | 'range' | 'framesPerSecond'>;

/** The stretch that is played: the range, within the film. An edit may have made the film end before it. */
export function boundsOf({ duration, range }: Played): { from: Seconds; to: Seconds } {
  const [from, to] = [range?.start ?? 0, Math.min(range?.end ?? duration, duration)];
  return from < to ? { from, to } : { from: 0, to: duration };
}

/** Where it stands when that is over: on the last picture inside the range, not on the first one after it. */
export function restOf(state: Played): Seconds {
  const { from, to } = boundsOf(state);
  return to < state.duration ? Math.max(from, to - 1 / state.framesPerSecond) : state.duration;
}
