import type { PlayedSpan } from '@vantora/studio-contracts/bridge/areas/video.ts';
import type { ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';

/** A frame of a clip on which its subject is marked. */
export interface VideoFrame {
  assetPath: ProjectPath;
  /** Seconds of the recording, like `range`. */
  clickTime: Seconds;
  range: Span;
  frameIndex: number;
  /** What the clip played when the frame was grabbed. */
  played: PlayedSpan;
  picture: string;
}
