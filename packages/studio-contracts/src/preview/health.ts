import type { Seconds } from '../units.ts';

/** How smoothly a stretch has played. Shares run from 0 to 1. */
export interface PlaybackHealth {
  seconds: Seconds;
  choppy: boolean;
  fps: number;
  droppedShare: number;
  worstFrameMs: number;
  skippedShare?: number;
  waitingShare?: number;
  frozenShare?: number;
  gapP50Ms?: number;
  gapP95Ms?: number;
  clockSource?: 'audio' | 'webaudio' | 'monotonic';
  heldBy?: string;
  /** What it took to put the film to each of its moments: nine of ten took less, and so many took longer than a frame. */
  steps?: { p90Ms: number; over16: number; over33: number };
  /** `tier`: how it is drawn, while it is. */
  motionBlur?: { level: string; tier: string | null; movers: number };
}

/** What a film holds, by which its weight for this computer is judged. */
export interface PreviewFacts {
  sceneCount: number;
  mountedElementCount: number;
  durationSeconds: Seconds;
  videos: { codec: string; width: number; height: number; bitDepth: number; count: number }[];
  copiesReady: boolean;
  lighterAt?: Seconds[];
  counts?: { canvases: number; svgs: number; filtered: number; tweens: number };
}

/** Files that are played from a copy, since the browser cannot play them. */
export interface PreviewCopies {
  making: number;
  ready: number;
  failed: number;
}
