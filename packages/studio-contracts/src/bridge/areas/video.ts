import type { PictureMask, SelectionPrompts } from '../../media/pictureSelection.ts';
import type { Folder, ProjectPath, Seconds, Size, Span } from '../../units.ts';
import { call, event } from '../entry.ts';

export const videoBridge = {
  /** A frame of the recording for choosing a thing on it; `png` holds the picture. */
  'video:grabFrame': call<
    (
      project: Folder,
      asset: ProjectPath,
      clickTime: Seconds,
      range: Span,
      element: { vnaId?: string; selector?: string; file: ProjectPath },
    ) => Size & { framePath: string; png: Uint8Array; frameIndex: number; clip: Record<string, unknown> }
  >({ tab: true }),
  'video:cutOut': call<
    (what: {
      projectId: Folder;
      assetPath: ProjectPath;
      targetVnaId: string;
      range: Span;
      clickTime: Seconds;
      frameIndex: number;
      clip: Record<string, unknown>;
      prompts: SelectionPrompts;
      mask: PictureMask;
      object?: string;
    }) => { historyEntryId: string }
  >({ tab: true }),
  'video:cancelCutOut': call<() => void>({ tab: true }),
  'video:cutOutProgress': event<{ stage: string; done: number; total: number }>({ tab: true }),
};
