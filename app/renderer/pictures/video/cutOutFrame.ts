import type { ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';

/** A frame of a clip on which its subject is marked. */
export interface VideoFrame {
  assetPath: ProjectPath;
  /** Seconds of the recording, like `range`. */
  clickTime: Seconds;
  range: Span;
  frameIndex: number;
  /** What the clip's element said when the frame was grabbed. */
  clip: Record<string, string | null>;
  picture: string;
}
