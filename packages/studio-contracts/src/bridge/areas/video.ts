import type { PictureMask, SelectionPrompts } from '../../media/pictureSelection.ts';
import type { Folder, ProjectPath, Seconds, Size, Span } from '../../units.ts';
import { call, event } from '../entry.ts';

/** What the clip's element says about its file and its times, as it was when the frame was grabbed. */
type ClipAttributes = Record<string, string | null>;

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
    ) => Size & { framePath: ProjectPath; png: Uint8Array; frameIndex: number; clip: ClipAttributes }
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
      clip: ClipAttributes;
      prompts: SelectionPrompts;
      mask: PictureMask;
      /** What the thing is called. */
      object: string;
    }) => { historyEntryId: string }
  >({ tab: true }),
  'video:cancelCutOut': call<() => void>({ tab: true }),
  /** Frames. */
  'video:cutOutProgress': event<{ stage: 'models' | 'track' | 'write'; done: number; total: number }>({ tab: true }),
};
