import type { PictureElement, PictureMask, ProposedSelection, SelectionPrompts } from '../../media/pictureSelection.ts';
import type { Folder, ProjectPath, Size } from '../../units.ts';
import { call, event } from '../entry.ts';

/** `projectId` is the project's folder. */
type Picture = { projectId: Folder; assetPath: ProjectPath };

export const imageBridge = {
  // Models
  'image:status': call<
    () => { supported: boolean; models: Record<string, string>; runtimeBytes: number; video: boolean }
  >({ tab: true }),
  /** False: cancelled. */
  'image:ensureModels': call<(models: string[]) => boolean>({ tab: true }),
  'image:cancelModels': call<() => void>({ tab: true }),
  /** Bytes. */
  'image:modelProgress': event<{ id: string; received: number; total: number }>({ tab: true }),

  // Choosing a thing on a picture
  'image:prepare': call<(picture: Picture) => Size & { imageKey: string }>({ tab: true }),
  'image:segment': call<
    (
      what: SelectionPrompts & { imageKey: string; pick?: 0 | 1 | 2; prevToken?: string; purpose?: string },
    ) => { token: string; preview: PictureMask } | { error: string }
  >({ tab: true }),
  'image:finalize': call<(what: { token: string; onlyClicked: boolean }) => PictureMask>({ tab: true }),
  'image:clickAgentOpen': call<() => void>({ tab: true }),
  'image:clickAgentClose': call<() => void>({ tab: true }),
  'image:clickAsk': call<(what: Picture & { at: [x: number, y: number] }) => ProposedSelection | null>({ tab: true }),
  'image:clickCancel': call<() => void>({ tab: true }),
  'image:clickProgress': event<{ stage: 'looking' | 'refining'; round: number }>({ tab: true }),
  'image:proposedSelection': event<ProposedSelection & { projectPath: Folder; asset: ProjectPath }>({ tab: true }),

  // Changing the picture
  'image:fill': call<(mask: PictureMask, workSize: Size, dilate: number) => Uint8Array>({ tab: true }),
  'image:commit': call<
    (
      change: Picture & {
        verb: string;
        imageKey: string;
        mask: PictureMask;
        prompts: SelectionPrompts;
        target: PictureElement;
        fill?: Uint8Array;
        styles?: Record<string, string>;
      },
    ) => { files: ProjectPath[]; vnaId: string; elementId?: string; historyEntryId: string }
  >({ tab: true }),
  'image:undoCommit': call<
    (what: { projectId: Folder; historyEntryId: string }) => { ok: true } | { ok: false; reason: string }
  >({ tab: true }),
  'image:useEverywhere': call<
    (what: PictureElement & { projectId: Folder }) => { updated: number; historyEntryId: string }
  >({ tab: true }),
  /** Answers the history entry. */
  'image:restoreOriginal': call<(what: PictureElement & { projectId: Folder }) => string>({ tab: true }),
};
