import type { PictureMask, SelectionPrompts } from '../../media/pictureSelection.ts';
import type { Folder, ProjectPath, Seconds, Size, Span } from '../../units.ts';
import { call, event } from '../entry.ts';

/** What a clip plays of its recording; without an end it goes on until the recording's. Null: it loops. */
export type PlayedSpan = { start: Seconds; end: Seconds | null } | null;

export const videoBridge = {
  /**
   * A frame of the recording for choosing a thing on it; `framePath` is a picture of the project that `image:prepare`
   * opens. `clickTime` and `range` are seconds of the recording.
   */
  'video:grabFrame': call<
    (
      project: Folder,
      asset: ProjectPath,
      clickTime: Seconds,
      range: Span,
      element: { vnaId: string; selector?: string; file: ProjectPath },
    ) => Size & { framePath: ProjectPath; png: Uint8Array; frameIndex: number; played: PlayedSpan }
  >({ tab: true }),
  /** The clip shows the thing alone from then on. */
  'video:cutOut': call<
    (what: {
      projectId: Folder;
      assetPath: ProjectPath;
      targetVnaId: string;
      targetSelector?: string;
      targetFile: ProjectPath;
      range: Span;
      clickTime: Seconds;
      frameIndex: number;
      /** As it was when the frame was grabbed. */
      played: PlayedSpan;
      prompts: SelectionPrompts;
      mask: PictureMask;
      /** What the thing is called. */
      object: string;
    }) => { historyEntryId: string }
  >({ tab: true }),
  'video:cancelCutOut': call<(project: Folder, vnaId: string) => void>({ tab: true }),
  /** Frames of that clip. */
  'video:cutOutProgress': event<{
    projectId: Folder;
    vnaId: string;
    stage: 'models' | 'track' | 'write';
    done: number;
    total: number;
  }>({ tab: true }),
};
